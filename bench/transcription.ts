import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runHelper } from '../main/core/helperPrograms';
import { cachePath, concatSourceWav, mixSessionAudio } from '../main/recording/sound/joinedSound';
import { recordSpeech } from '../main/recording/sound/testSpeech';
import { modelPath } from '../main/recording/transcription/modelFiles';
import { transcribeSession } from '../main/recording/transcription/transcribe';
import { writeSession } from '../main/store/testSessions';
import { installStandInModel, STAND_IN_RECOGNISER } from '../test/standIn/recogniser';
import { say } from '../test/standIn/speech';
import type { BenchRow } from './row';

const HOUR = 3600;
/** Real recognisers reach 15 or so, which leaves sixteen times as long for the same work around them. */
const TIMES_AS_FAST_AS_SPEECH = 240;

export default async function (): Promise<BenchRow[]> {
  const before = { ...process.env };
  const folder = await mkdtemp(join(tmpdir(), 'orbelo-bench-'));
  process.env.ORBELO_USER_DATA = folder;
  process.env.ORBELO_WHISPER_CLI = STAND_IN_RECOGNISER;
  try {
    const id = 'hour';
    await writeSession(id);
    const sentences = Array.from({ length: HOUR / 5 }, (_, i) => say(`point ${i} is done`, 5 * i));
    await recordSpeech(id, 'mic', sentences.flat(), HOUR);
    const joining = await measure('join an hour of chunks', () => concatSourceWav(id, 'mic'));
    await recordSpeech(id, 'system', [], HOUR);
    await concatSourceWav(id, 'system');
    const mixing = await measure('mix two joined hours', () => mixSessionAudio(id));
    return [joining, mixing, await wholeBesideBare(id, folder)];
  } finally {
    process.env = before;
    await rm(folder, { recursive: true, force: true });
  }
}

/** Everything from the chunks to the stored transcript, beside the recogniser alone. */
async function wholeBesideBare(id: string, folder: string): Promise<BenchRow> {
  await installStandInModel(folder, { speed: TIMES_AS_FAST_AS_SPEECH });
  await rm(cachePath(id, '.'), { recursive: true });
  const wholeMs = await elapsedMs(() => transcribeSession(id, { source: 'mic' }));
  const bareMs = await elapsedMs(() => {
    const model = modelPath('large-v3-turbo-q5_0');
    const output = join(folder, 'bare');
    const sound = cachePath(id, 'mic.wav');
    return runHelper('whisper-cli', ['-m', model, '-f', sound, '-oj', '-of', output, '-l', 'auto']);
  });
  const percent = (100 * (wholeMs - bareMs)) / bareMs;
  return {
    name: `transcribe an hour with a recogniser ${TIMES_AS_FAST_AS_SPEECH} times as fast as speech`,
    value: `${percent < 0 ? '' : '+'}${percent.toFixed(1)} %`,
    note: `${(wholeMs / 1000).toFixed(2)} s, the recogniser alone ${(bareMs / 1000).toFixed(2)} s (limit +5 %)`,
  };
}

async function measure(name: string, run: () => Promise<unknown>): Promise<BenchRow> {
  globalThis.gc?.();
  const startBytes = process.memoryUsage.rss();
  let mostBytes = startBytes;
  const watch = setInterval(() => {
    mostBytes = Math.max(mostBytes, process.memoryUsage.rss());
  }, 5);
  const ms = await elapsedMs(run);
  clearInterval(watch);
  const grownMb = (mostBytes - startBytes) / 1e6;
  return {
    name,
    value: `${ms.toFixed(0)} ms`,
    note: `memory +${grownMb.toFixed(0)} MB at most (limit 1000 ms)`,
  };
}

async function elapsedMs(run: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await run();
  return performance.now() - start;
}
