import { randomUUID } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { platform } from '../../../platform';
import { failure } from '../../../shared/failures';
import { messageOf } from '../../../shared/messageOf';
import type { ModelId } from '../../../shared/settings';
import { isMissing } from '../../core/files';
import { helperInstalled, helperPath, runHelper } from '../../core/helperPrograms';
import type { ProgramResult } from '../../core/programs';
import { getDictionary, promptHintTerms } from '../../store/dictionary';
import { runWithGpuFallback } from './gpuFallback';
import { isModelInstalled, modelPath, voiceActivityModel } from './modelFiles';
import type { Recognised, RecogniseRequest, Recogniser, Segment } from './recogniser';
import { languageArgument, programFailure } from './speechProgram';
import { parseResult } from './whisperResult';

const LINE = /^\[(\d+):(\d\d):(\d\d)[.,](\d{3}) --> (\d+):(\d\d):(\d\d)[.,](\d{3})\]\s*(.*)$/;

export async function whisperCppRecogniser(model: ModelId): Promise<Recogniser> {
  if (!(await isModelInstalled(model))) {
    throw failure('speech-model-missing');
  }
  if (!helperInstalled('whisper-cli')) {
    throw failure(
      'speech-program-missing',
      `whisper-cli not found at ${helperPath('whisper-cli')}`,
    );
  }
  return {
    engine: 'whisper-cpp',
    model,
    recognise: (request) => recognise(model, request),
  };
}

async function recognise(model: ModelId, request: RecogniseRequest): Promise<Recognised> {
  const { signal, onSegment, onRestart } = request;
  const outputBase = join(platform.app.tempPath(), `orbelo-whisper-${randomUUID()}`);
  const args = await programArguments(model, request, outputBase);
  let reported: Segment[] = [];
  const run = async (extra: string[]) => {
    const ended = await runHelper('whisper-cli', [...args, ...extra], {
      signal,
      onStdoutLine(line) {
        const segment = parseLine(line);
        if (!segment || signal.aborted) return;
        reported.push(segment);
        onSegment?.(segment);
      },
    }).catch((error) => {
      throw failure('speech-program-failed', messageOf(error)); // it couldn't even be started
    });
    signal.throwIfAborted();
    return ended;
  };
  try {
    const ended = await runWithGpuFallback(run, () => {
      onRestart?.();
      reported = [];
    });
    return await readResult(`${outputBase}.json`, model, ended, reported);
  } finally {
    await rm(`${outputBase}.json`, { force: true });
  }
}

async function programArguments(
  model: ModelId,
  { wavPath, language, fresh, lowPriority }: RecogniseRequest,
  outputBase: string,
): Promise<string[]> {
  const processors = availableParallelism();
  const threads = lowPriority
    ? Math.max(1, Math.floor(processors / 4))
    : Math.max(1, Math.min(8, processors - 2));
  const args = ['-m', modelPath(model), '-f', wavPath, '-oj', '-of', outputBase];
  args.push('-l', languageArgument(language), '-t', String(threads));
  const hint = fresh ? '' : promptHintTerms(await getDictionary());
  if (hint) args.push('--prompt', hint);
  const pauses = await voiceActivityModel();
  if (pauses) args.push('--vad', '-vm', pauses);
  if (fresh) args.push('-mc', '0');
  return args;
}

async function readResult(
  path: string,
  model: ModelId,
  { code, signal, stderr }: ProgramResult,
  reported: Segment[],
): Promise<Recognised> {
  const failed = (what: string) => programFailure('whisper-cli', what, stderr, signal);
  if (code !== 0) throw failed(`exited code=${code} signal=${signal} model=${model}`);
  let text: string;
  try {
    text = await readFile(path, 'utf8');
  } catch (error) {
    // Also an unknown option and an unreadable sound end with code 0.
    if (isMissing(error)) throw failed('wrote no result');
    throw error;
  }
  const { language, segments } = parseResult(text) ?? { language: 'unknown', segments: reported };
  const spoken = segments.filter((segment) => segment.text !== '');
  return { language: spoken.length > 0 ? language : 'unknown', segments: spoken };
}

function parseLine(line: string): Segment | null {
  const parts = LINE.exec(line.trim());
  if (!parts) return null;
  const [fromHour, fromMin, fromSec, fromMs, toHour, toMin, toSec, toMs] = parts
    .slice(1, 9)
    .map(Number) as [number, number, number, number, number, number, number, number];
  const text = parts[9]!.trim();
  if (!text) return null;
  return {
    startSec: fromHour * 3600 + fromMin * 60 + fromSec + fromMs / 1000,
    endSec: toHour * 3600 + toMin * 60 + toSec + toMs / 1000,
    text,
  };
}
