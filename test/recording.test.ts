import { once } from 'node:events';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, test } from 'vitest';
import type { RecordingStartOptions } from '../renderer/recording/useRecordingControl';
import type { Session } from '../shared/session';
import { type RunningApp, startApp } from './app';
import { LOUDNESS_RATE, loudness, matchOf } from './loudness';
import { openRecording, type WithRecording } from './recordingPage';
import { say, speechSamples, writeSpeech } from './standIn/speech';

const WORDS = [
  ...say('an owl sat up in the old oak tree', 0.3),
  ...say('the more it saw the less it spoke', 5.7),
  ...say('why are we not like that wise bird', 11.4),
];
const LENGTH_SEC = 20;

let folder: string;
let microphone: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orbelo-recording-'));
  microphone = join(folder, 'microphone.wav');
  await writeSpeech(microphone, WORDS, LENGTH_SEC);
});
afterAll(() => rm(folder, { recursive: true, force: true, maxRetries: 10 }));

/** Keeps the window busy up to the moment of the stop. */
function stopWhileBusy(page: Page): Promise<void> {
  return page.evaluate(() => {
    const until = performance.now() + 2000;
    while (performance.now() < until);
    return (globalThis as unknown as WithRecording).recording.stop();
  });
}

function startWithMicrophone(userData: string): Promise<RunningApp> {
  const browserArgs = [
    '--use-fake-device-for-media-stream',
    `--use-file-for-fake-audio-capture=${microphone}%noloop`,
  ];
  return startApp({ userData: join(folder, userData), browserArgs });
}

function start(page: Page, options: Partial<RecordingStartOptions> = {}): Promise<string> {
  return page.evaluate(async (options) => {
    const { recording } = globalThis as unknown as WithRecording;
    return (await recording.start({ title: 'Owl', ...options }))!.id;
  }, options);
}

function recordedAtLeast(page: Page, seconds: number): Promise<unknown> {
  return page.waitForFunction((seconds) => {
    const { recording } = globalThis as unknown as WithRecording;
    return recording.elapsedSec >= seconds;
  }, seconds);
}

function elapsedSec(page: Page): Promise<number> {
  return page.evaluate(() => (globalThis as unknown as WithRecording).recording.elapsedSec);
}

function stop(page: Page): Promise<void> {
  return page.evaluate(() => (globalThis as unknown as WithRecording).recording.stop());
}

async function quit(app: RunningApp): Promise<void> {
  const ended = once(app.main, 'exit');
  app.main.kill();
  await ended;
  await app.browser.close();
}

async function record(userData: string, sessionId: string): Promise<Session> {
  const path = join(folder, userData, 'sessions', sessionId, 'session.json');
  return JSON.parse(await readFile(path, 'utf8'));
}

async function chunks(userData: string, sessionId: string): Promise<Buffer[]> {
  const mic = join(folder, userData, 'sessions', sessionId, 'mic');
  return Promise.all((await readdir(mic)).sort().map((name) => readFile(join(mic, name))));
}

describe.concurrent('a recording of the microphone', () => {
  test('holds what was said, goes on later, and stops after a reload', async ({ expect }) => {
    const app = await startWithMicrophone('sound');
    const { window } = app;
    await openRecording(window);
    const id = await start(window);
    await recordedAtLeast(window, 10);
    await stopWhileBusy(window);

    const first = await chunks('sound', id);
    expect(first.map((chunk) => Math.floor(chunk.length / 160_000))).toEqual([1, 1, 0]);
    // One channel, 16 kHz, 16 bit.
    expect([22, 24, 34].map((at) => first[0]!.readUInt16LE(at))).toEqual([1, 16000, 16]);
    const said = loudness(speechSamples(WORDS, LENGTH_SEC));
    const recorded = loudness(Buffer.concat(first.map((chunk) => chunk.subarray(44))));
    expect(recorded.length / LOUDNESS_RATE).toBeGreaterThan(11.8);
    const whole = matchOf(recorded, said);
    const end = matchOf(recorded.slice(-5 * LOUDNESS_RATE), said);
    expect(whole.correlation).toBeGreaterThan(0.9);
    // A gap between two chunks would push the end away from the beginning.
    const between = recorded.length - 5 * LOUDNESS_RATE;
    expect(Math.abs(end.at - whole.at - between)).toBeLessThanOrEqual(0.05 * LOUDNESS_RATE);

    await window.evaluate(async (id) => {
      // Not every browser gives out a track's samples.
      Reflect.deleteProperty(globalThis, 'MediaStreamTrackProcessor');
      await (globalThis as unknown as WithRecording).recording.continueRecording(id);
    }, id);
    await recordedAtLeast(window, 1);
    await window.reload();
    await openRecording(window);
    await window.waitForFunction(
      () => (globalThis as unknown as WithRecording).recording.recording,
    );
    expect((await record('sound', id)).status).toBe('recording');
    await stop(window);
    expect((await record('sound', id)).status).toBe('ready');
    const all = await chunks('sound', id);
    expect(all.slice(0, 3)).toEqual(first);
    expect(all).toHaveLength(4);
    await app.stop();
  });

  test('can change its source when that is muted', async ({ expect }) => {
    const app = await startApp({
      userData: join(folder, 'muted'),
      browserArgs: ['--use-fake-device-for-media-stream'], // beeps once a second
    });
    const { window } = app;
    await openRecording(window);
    await window.evaluate(() => {
      const devices = navigator.mediaDevices;
      const open = devices.getUserMedia.bind(devices);
      devices.getUserMedia = async (wanted) => {
        const stream = await open(wanted);
        devices.getUserMedia = open;
        for (const track of stream.getTracks()) track.enabled = false;
        return stream;
      };
    });
    const id = await start(window);
    await window.getByText('Mic seems silent').waitFor();
    await window.getByRole('combobox', { name: 'input device' }).click();
    await window.getByRole('option', { name: 'Fake Audio Input 2' }).click();
    const changedSec = await elapsedSec(window);
    await recordedAtLeast(window, changedSec + 3);
    await stop(window);

    const samples = Buffer.concat((await chunks('muted', id)).map((chunk) => chunk.subarray(44)));
    const loudestIn = (fromSec: number, toSec: number) => {
      let loudest = 0;
      for (let at = fromSec * 32_000; at + 2 <= Math.min(toSec * 32_000, samples.length); at += 2)
        loudest = Math.max(loudest, Math.abs(samples.readInt16LE(at)));
      return loudest;
    };
    expect(samples.length / 32_000).toBeCloseTo(await elapsedSec(window), 0);
    expect(loudestIn(0, 6)).toBe(0);
    expect(loudestIn(Math.ceil(changedSec) + 1, 60)).toBeGreaterThan(1000);
    await app.stop();
  });

  test('survives the death of the program up to its last chunk', async ({ expect }) => {
    const killed = await startWithMicrophone('killed');
    await openRecording(killed.window);
    const id = await start(killed.window);
    await killed.window.waitForFunction(
      () => (globalThis as unknown as WithRecording).recording.bytesWritten > 0,
    );
    killed.main.kill('SIGKILL');

    const app = await startWithMicrophone('killed');
    expect(await record('killed', id)).toMatchObject({
      status: 'ready',
      endedAt: expect.any(String),
    });
    expect(await chunks('killed', id)).toHaveLength(1);

    // Who quits in the middle of a recording loses nothing at all.
    await openRecording(app.window);
    const closed = await start(app.window);
    await recordedAtLeast(app.window, 1);
    await quit(app);
    expect((await record('killed', closed)).status).toBe('ready');
    const [chunk] = await chunks('killed', closed);
    expect(chunk!.length).toBeGreaterThan(0.9 * 32_000);
  });

  test('ends by itself when its window hangs', async ({ expect }) => {
    const app = await startWithMicrophone('hung');
    await openRecording(app.window);
    const id = await start(app.window, { autoStopSec: 1 });
    app.window
      .evaluate(() => {
        for (;;);
      })
      .catch(() => {});
    await expect
      .poll(async () => (await record('hung', id)).status, { timeout: 30_000 })
      .toBe('ready');
    await quit(app);
  });
});
