import { randomUUID } from 'node:crypto';
import { mkdtemp, readFile, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { platform } from '../../../platform';
import type { WhisperkitModelId } from '../../../shared/settings';
import { isMissing } from '../../core/files';
import { runHelper } from '../../core/helperPrograms';
import { getDictionary, promptHintTerms } from '../../store/dictionary';
import { findPause, sliceWav, wavSeconds } from '../sound/wav';
import type { Recognised, RecogniseRequest, Recogniser } from './recogniser';
import { languageArgument, languageOf, programFailure } from './speechProgram';
import {
  downloadWhisperkitModel,
  requireWhisperkit,
  whisperkitModelDir,
  whisperkitModelsFolder,
} from './whisperkitModels';

/** The program says nothing while it works, so a long sound is handed over in pieces. */
const PIECE_SEC = 300;
const PAUSE_WITHIN_SEC = 30;

/** The recogniser of macOS, which leaves the graphics chip to others. */
export function whisperkitRecogniser(model: WhisperkitModelId): Recogniser {
  requireWhisperkit();
  return { engine: 'whisperkit', model, recognise: (request) => recognise(model, request) };
}

async function recognise(model: WhisperkitModelId, request: RecogniseRequest): Promise<Recognised> {
  const { wavPath, signal, onSegment } = request;
  // The settings show the default model as chosen before it was ever fetched.
  await unlessAborted(downloadWhisperkitModel(model), signal);
  const lengthSec = wavSeconds((await stat(wavPath)).size);
  const folder = await mkdtemp(join(platform.app.tempPath(), 'whisperkit-'));
  const found: Recognised = { language: 'unknown', segments: [] };
  try {
    for (let fromSec = 0; fromSec < lengthSec; ) {
      const endSec = fromSec + PIECE_SEC;
      const toSec =
        endSec < lengthSec
          ? await findPause(wavPath, endSec - PAUSE_WITHIN_SEC, endSec)
          : lengthSec;
      const piece = join(folder, `${randomUUID()}.wav`);
      await sliceWav(wavPath, fromSec, toSec, piece);
      const { language, segments } = await recognisePiece(model, piece, fromSec, request);
      await rm(piece);
      if (found.segments.length === 0 && segments.length > 0) found.language = language;
      found.segments.push(...segments);
      for (const segment of segments) onSegment?.(segment);
      fromSec = toSec;
    }
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
  return found;
}

async function recognisePiece(
  model: WhisperkitModelId,
  piece: string,
  startSec: number,
  { language, fresh, signal }: RecogniseRequest,
): Promise<Recognised> {
  const args = ['transcribe', '--audio-path', piece, '--model-path', whisperkitModelDir(model)];
  args.push('--download-tokenizer-path', whisperkitModelsFolder(), '--skip-special-tokens');
  args.push('--report', '--report-path', dirname(piece));
  if (language !== 'auto') args.push('--language', languageArgument(language));
  const hint = fresh ? '' : promptHintTerms(await getDictionary());
  if (hint) args.push('--prompt', hint);
  const { code, signal: endedBy, stderr } = await runHelper('whisperkit-cli', args, { signal });
  signal.throwIfAborted();
  if (code !== 0)
    throw programFailure(
      'whisperkit-cli',
      `exited code=${code} signal=${endedBy}`,
      stderr,
      endedBy,
    );
  const report = await readFile(piece.replace(/wav$/, 'json'), 'utf8').catch((error) => {
    // A transcription that failed ends with code 0 too.
    throw isMissing(error) ? programFailure('whisperkit-cli', 'wrote no result', stderr) : error;
  });
  return parseReport(report, startSec);
}

interface Report {
  language?: string;
  segments?: { start?: number; end?: number; text?: string }[];
}

function parseReport(text: string, startSec: number): Recognised {
  const { language, segments = [] }: Report = JSON.parse(text);
  const found = segments.map(({ start = 0, end = 0, text = '' }) => {
    return { startSec: startSec + start, endSec: startSec + end, text: text.trim() };
  });
  return { language: languageOf(language), segments: found.filter(({ text }) => text !== '') };
}

/** A model that is being fetched comes all the same: the next try finds it. */
function unlessAborted(work: Promise<void>, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
    if (signal.aborted) reject(signal.reason);
    work.then(resolve, reject);
  });
}
