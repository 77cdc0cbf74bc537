import { randomUUID } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runProgram } from '../core/programs';
import { runWithGpuFallback } from '../recording/transcription/gpuFallback';
import { programFailure } from '../recording/transcription/speechProgram';
import { parseResult } from '../recording/transcription/whisperResult';
import type { WorkerInput, WorkerOutput } from './contracts';

/** Recognises one file as it is. Recordings have ways of their own: `main/recording/transcription/`. */
export async function transcribeWav(
  request: WorkerInput<'worker:transcribeWav'>,
  signal: AbortSignal,
): Promise<WorkerOutput<'worker:transcribeWav'>> {
  const { binaryPath, modelPath, wavPath, language = 'auto', threads } = request;
  const outputBase = join(tmpdir(), `orbelo-whisper-${randomUUID()}`);
  const args = ['-m', modelPath, '-f', wavPath, '-oj', '-of', outputBase];
  args.push('-l', language, '--no-prints');
  if (threads) args.push('-t', String(threads));
  try {
    const ended = await runWithGpuFallback(async (extra) => {
      const ended = await runProgram(binaryPath, [...args, ...extra], { signal });
      signal.throwIfAborted();
      return ended;
    });
    const failed = (what: string) =>
      programFailure('whisper-cli', what, ended.stderr, ended.signal);
    if (ended.code !== 0) throw failed(`exited code=${ended.code} signal=${ended.signal}`);
    const result = parseResult(await readFile(`${outputBase}.json`, 'utf8'));
    if (!result) throw failed('wrote no readable result');
    return result;
  } finally {
    await rm(`${outputBase}.json`, { force: true });
  }
}
