import type { PlaybackHint, Utterance } from '../../../shared/sessionFiles';
import { normalizeTranscriptLine } from '../../../shared/transcriptLines';

const MIN_WORDS = 4;
const APART_SEC = 2;
const AGREEMENT = 0.6;
const MIN_PAIRS = 5;
const MIN_SHARE = 0.5;

interface Line {
  startSec: number;
  endSec: number;
  words: string[];
}

/**
 * Notices that both tracks hold the same speech, as when a microphone hears the loudspeakers. The hint
 * names the track that holds more of the other one.
 */
export function findEcho(mic: Utterance[], system: Utterance[]): PlaybackHint | undefined {
  const micLines = linesOf(mic);
  const systemLines = linesOf(system);
  const taken = new Set<Line>();
  let firstNear = 0;
  for (const line of micLines) {
    // Long utterances can reach over later ones, so this only skips what surely lies behind.
    while (
      firstNear < systemLines.length &&
      systemLines[firstNear]!.endSec + APART_SEC < line.startSec
    ) {
      firstNear++;
    }
    for (let i = firstNear; i < systemLines.length; i++) {
      const other = systemLines[i]!;
      if (other.startSec > line.endSec + APART_SEC) break;
      const isNear = other.endSec + APART_SEC >= line.startSec;
      if (!isNear || taken.has(other) || agreement(line.words, other.words) < AGREEMENT) continue;
      taken.add(other);
      break;
    }
  }
  const pairs = taken.size;
  const shareOfMic = pairs / micLines.length;
  const shareOfSystem = pairs / systemLines.length;
  if (pairs < MIN_PAIRS || Math.max(shareOfMic, shareOfSystem) < MIN_SHARE) return undefined;
  return { source: shareOfSystem > shareOfMic ? 'mic' : 'system', crossTrackPairs: pairs };
}

function linesOf(utterances: Utterance[]): Line[] {
  return utterances
    .map(({ startSec, endSec, text }) => {
      return { startSec, endSec, words: normalizeTranscriptLine(text).split(' ') };
    })
    .filter(({ words }) => words.length >= MIN_WORDS)
    .sort((a, b) => a.startSec - b.startSec);
}

/** 1 for the same words in any order, 0 for none in common. */
function agreement(a: string[], b: string[]): number {
  const left = [...b];
  let common = 0;
  for (const word of a) {
    const at = left.indexOf(word);
    if (at < 0) continue;
    left.splice(at, 1);
    common++;
  }
  return (2 * common) / (a.length + b.length);
}
