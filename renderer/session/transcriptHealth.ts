import type { TranscriptWire } from '../../shared/contracts/transcription';
import { isSubstantialTranscriptLine, normalizeTranscriptLine } from '../../shared/transcriptLines';

const MIN_UTTERANCES = 20;
const RUN_LENGTH_TRIP = 6;
const RUN_LENGTH_COUNTED = 3;
const REPEATED_SHARE_TRIP = 0.3;

export interface TranscriptHealth {
  /** Long stretches repeat one line: the recogniser got stuck on quiet sound. */
  degraded: boolean;
  longestRepeatRun: number;
  /** What was repeated longest, as it stands in the transcript. */
  repeatedText: string | null;
  /** From 0 to 1. */
  repeatedShare: number;
  total: number;
}

export function assessTranscriptHealth(utterances: TranscriptWire['utterances']): TranscriptHealth {
  const total = utterances.length;
  const lines = utterances.map(({ text }) => normalizeTranscriptLine(text));
  let longest = { length: 0, text: '' };
  let repeated = 0;
  for (let begin = 0, end = 0; begin < total; begin = end) {
    while (end < total && lines[end] === lines[begin]) end++;
    if (!isSubstantialTranscriptLine(lines[begin] ?? '')) continue;
    const length = end - begin;
    if (length > longest.length) longest = { length, text: utterances[begin]?.text ?? '' };
    if (length >= RUN_LENGTH_COUNTED) repeated += length;
  }

  const repeatedShare = total > 0 ? repeated / total : 0;
  return {
    degraded:
      total >= MIN_UTTERANCES &&
      (longest.length >= RUN_LENGTH_TRIP || repeatedShare >= REPEATED_SHARE_TRIP),
    longestRepeatRun: longest.length,
    repeatedText: longest.length >= RUN_LENGTH_COUNTED ? longest.text : null,
    repeatedShare,
    total,
  };
}
