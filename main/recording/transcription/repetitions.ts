import { rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { messageOf } from '../../../shared/messageOf';
import type { Utterance } from '../../../shared/sessionFiles';
import type { LanguageCode } from '../../../shared/settings';
import {
  isSubstantialTranscriptLine,
  normalizeTranscriptLine,
} from '../../../shared/transcriptLines';
import { sliceWav } from '../sound/wav';
import { later, type Recogniser } from './recogniser';

// Recognisers get stuck on quiet sound and repeat one line for minutes.

/** People do say the same thing twice, and "yes" a few times more. */
const SUBSTANTIAL_LOOP = 3;
const ANY_LOOP = 6;

interface Loop {
  first: number;
  /** The index after the last utterance. */
  end: number;
}

/** Over one track in time order. */
export function findLoops(utterances: Pick<Utterance, 'text'>[]): Loop[] {
  const lines = utterances.map(({ text }) => normalizeTranscriptLine(text));
  const loops: Loop[] = [];
  for (let first = 0, end = 0; first < lines.length; first = end) {
    while (end < lines.length && lines[end] === lines[first]) end++;
    const line = lines[first]!;
    const shortest = isSubstantialTranscriptLine(line) ? SUBSTANTIAL_LOOP : ANY_LOOP;
    if (line && end - first >= shortest) loops.push({ first, end });
  }
  return loops;
}

interface RepairOptions {
  /** The whole track. */
  wavPath: string;
  recogniser: Recogniser;
  language: LanguageCode;
  signal: AbortSignal;
  /** New utterances become "r" and this number, and so on. */
  firstNumber: number;
}

/** Has every loop recognised once more, without the text before it that the recogniser got stuck on. */
export async function repairLoops(
  utterances: Utterance[],
  options: RepairOptions,
): Promise<Utterance[]> {
  const repaired: Utterance[] = [];
  let number = options.firstNumber;
  let done = 0;
  for (const loop of findLoops(utterances)) {
    const lines = utterances.slice(loop.first, loop.end);
    const fresh = await recogniseAfresh(lines, options);
    repaired.push(...utterances.slice(done, loop.first));
    if (!fresh || findLoops(fresh).length > 0) repaired.push(lines[0]!);
    else
      for (const segment of fresh) repaired.push({ ...lines[0]!, ...segment, id: `r${number++}` });
    done = loop.end;
  }
  return [...repaired, ...utterances.slice(done)];
}

/** Null when it fails: the transcript is good enough without. */
async function recogniseAfresh(
  lines: Utterance[],
  { wavPath, recogniser, language, signal }: RepairOptions,
) {
  const fromSec = lines[0]!.startSec;
  const toSec = Math.max(...lines.map(({ endSec }) => endSec));
  const stretch = join(dirname(wavPath), 'loop.wav');
  try {
    await sliceWav(wavPath, fromSec, toSec, stretch);
    const { segments } = await recogniser.recognise({
      wavPath: stretch,
      language,
      fresh: true,
      signal,
    });
    return segments.map((segment) => later(segment, fromSec));
  } catch (error) {
    signal.throwIfAborted();
    console.error(`[whisper] repetition repair failed: ${messageOf(error)}`);
    return null;
  } finally {
    await rm(stretch, { force: true });
  }
}
