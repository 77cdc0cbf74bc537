import { afterEach, expect, test, vi } from 'vitest';
import { installStandInModel, STAND_IN_RECOGNISER } from '../../../test/standIn/recogniser';
import { say, speechSamples } from '../../../test/standIn/speech';
import { userDataFile } from '../../store/foundations';
import { writeSession } from '../../store/testSessions';
import { appendMicChunk } from '../sound/micChunks';
import { recordSpeech } from '../sound/testSpeech';
import { BYTES_PER_SEC, wavHeader } from '../sound/wav';
import { drainLive, startLive } from './liveTranscription';
import { transcribeSession } from './transcribe';
import { readTranscript } from './transcriptFile';
import { onTranscriptionProgress } from './transcriptionProgress';

afterEach(() => {
  vi.useRealTimers();
});

/** A sentence every ten seconds. */
const spoken = Array.from({ length: 13 }, (_, index) => `point ${index} is done`);
const words = spoken.flatMap((sentence, index) => say(sentence, 10 * index + 4));

test('text appears while recording, a minute and more at a time, until the full run replaces it', async () => {
  vi.stubEnv('ORBELO_WHISPER_CLI', STAND_IN_RECOGNISER);
  await installStandInModel(userDataFile());
  const id = 'live';
  await writeSession(id, { status: 'recording' });
  await recordSpeech(id, 'mic', [], 0);
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  await startLive(id, 'en');

  const samples = speechSamples(words, 130);
  const written = vi.fn();
  onTranscriptionProgress(written);
  const heardOf = (times: number) =>
    vi.waitUntil(() => written.mock.calls.length >= times, { timeout: 20_000 });
  for (let index = 0; index < 26; index++) {
    const part = samples.subarray(index * 5 * BYTES_PER_SEC, (index + 1) * 5 * BYTES_PER_SEC);
    const wav = Uint8Array.from(Buffer.concat([wavHeader(part.length), part]));
    await appendMicChunk(id, index, wav.buffer);
    vi.advanceTimersByTime(5000);
    if (index === 11) await heardOf(1);
  }
  await heardOf(2);
  await drainLive(id);
  const live = (await readTranscript(id))!;
  expect(live.utterances.map(({ text }) => text)).toEqual(spoken.slice(0, live.utterances.length));
  expect(live.utterances.length).toBeGreaterThanOrEqual(9);
  expect(live.utterances.map(({ startSec }) => startSec)).toEqual(
    live.utterances.map((_, index) => 10 * index + 4),
  );
  expect(new Set(live.utterances.map(({ kind }) => kind))).toEqual(new Set(['live']));

  await transcribeSession(id);
  const { utterances, progress } = (await readTranscript(id))!;
  expect(utterances.map(({ text }) => text)).toEqual(spoken);
  expect(new Set(utterances.map(({ kind }) => kind))).toEqual(new Set(['final']));
  expect(progress).toBeUndefined();
});
