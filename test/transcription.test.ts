import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ChannelReply } from '../shared/contracts';
import { type RunningApp, startApp } from './app';
import { openRecording, type WithRecording } from './recordingPage';
import { installStandInModel, STAND_IN_RECOGNISER } from './standIn/recogniser';
import { say, writeSpeech } from './standIn/speech';

let userData: string;
let app: RunningApp;

beforeAll(async () => {
  userData = await mkdtemp(join(tmpdir(), 'orbelo-transcription-'));
  await installStandInModel(userData);
  const microphone = join(userData, 'microphone.wav');
  const loudspeaker = join(userData, 'loudspeaker.wav');
  await writeSpeech(microphone, [...say('shall we begin', 1.5), ...say('friday then', 8)], 15);
  await writeSpeech(loudspeaker, say('the budget is approved', 4), 15);
  app = await startApp({
    userData,
    env: {
      ORBELO_WHISPER_CLI: STAND_IN_RECOGNISER,
      ORBELO_AUDIOCAP: await playerOf(loudspeaker),
    },
    browserArgs: [
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-audio-capture=${microphone}%noloop`,
    ],
  });
});

afterAll(async () => {
  await app?.stop();
  await rm(userData, { recursive: true, force: true, maxRetries: 10 });
});

/** A program in the place of the system's sound: it plays the file as fast as one hears it. */
async function playerOf(wavPath: string): Promise<string> {
  const path = join(userData, 'audiocap');
  const script = `#!${process.execPath}
    const sound = require('node:fs').readFileSync(${JSON.stringify(wavPath)}).subarray(44);
    process.stderr.write('ready\\n');
    const startMs = Date.now();
    let played = 0;
    setInterval(() => {
      const now = Math.min(sound.length, 32 * (Date.now() - startMs));
      process.stdout.write(sound.subarray(played, now));
      played = now;
    }, 50);
    process.stdin.resume().on('end', () => process.exit());`;
  await writeFile(path, script);
  await chmod(path, 0o755);
  return path;
}

test('what is said into the microphone and by the others is written down at its second', async () => {
  const { window } = app;
  await openRecording(window);
  const { sessionId, leadSec } = await window.evaluate(async () => {
    const page = globalThis as unknown as WithRecording;
    const openMicrophone = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    let openedMs = 0;
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      const stream = await openMicrophone(wanted);
      openedMs = Date.now();
      return stream;
    };
    const started = await page.recording.start({ title: 'Planning', withSystemAudio: true });
    // The clock that a page shows lags behind by up to its tick, so the earliest reading counts.
    let startedMs = Number.POSITIVE_INFINITY;
    for (const endMs = Date.now() + 11_000; Date.now() < endMs; ) {
      await new Promise((resolve) => setTimeout(resolve, 10));
      const { elapsedSec } = page.recording;
      if (elapsedSec > 0) startedMs = Math.min(startedMs, Date.now() - elapsedSec * 1000);
    }
    await page.recording.stop();
    return { sessionId: started?.id, leadSec: (startedMs - openedMs) / 1000 };
  });
  const { transcript } = (await window.evaluate(async (id) => {
    const { orbelo } = globalThis as unknown as {
      orbelo: { invoke(channel: string, input: object): Promise<unknown> };
    };
    await orbelo.invoke('transcription:run', { sessionId: id, language: 'en' });
    return orbelo.invoke('transcription:get', { sessionId: id });
  }, sessionId)) as ChannelReply<'transcription:get'>;

  const speakers = new Map(transcript!.speakers.map(({ id, label }) => [id, label]));
  const said = transcript!.utterances.map(({ speakerId, startSec, text }) => ({
    text: `${speakers.get(speakerId)}: ${text}`,
    startSec,
  }));
  expect(said.map(({ text }) => text)).toEqual([
    'You: shall we begin',
    'Others: the budget is approved',
    'You: friday then',
  ]);
  // The microphone's file plays from the moment it is opened, a little before the recording begins.
  const expectedSec = [1.5 - leadSec, 4, 8 - leadSec];
  const lateSec = said.map(({ startSec }, index) => startSec - expectedSec[index]!);
  expect(Math.max(...lateSec.map(Math.abs)), `late by ${lateSec}`).toBeLessThan(0.3);
});
