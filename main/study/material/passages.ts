import { cut } from '../../store/foundations';
import type { Passage } from './studySessions';

/** What one utterance of a transcript holds of a text. */
const LONGEST = 8000;

const CHARACTERS_PER_SEC = 15;
const SHORTEST_SEC = 2;
const LONGEST_SEC = 30;

/** A passage for each block of text between blank lines, on a clock that follows their length. */
export function toPassages(text: string): Passage[] {
  const blocks = text
    .split(/\n\s*\n/)
    .map((block) => block.trim())
    .filter(Boolean);
  let clockSec = 0;
  return blocks.flatMap(inPieces).map((piece) => {
    const startSec = clockSec;
    const readSec = Math.ceil(piece.length / CHARACTERS_PER_SEC);
    clockSec += Math.max(SHORTEST_SEC, Math.min(LONGEST_SEC, readSec));
    return { startSec, endSec: clockSec, text: piece };
  });
}

/** Cuts an overlong text where a sentence ends, or at least a word. */
export function inPieces(text: string): string[] {
  const pieces: string[] = [];
  let rest = text;
  while (rest.length > LONGEST) {
    const start = cut(rest, LONGEST);
    const half = start.slice(LONGEST / 2);
    const sentenceEnd = Math.max(
      ...['. ', '! ', '? ', '.\n', '。'].map((end) => half.lastIndexOf(end)),
    );
    const wordEnd = /\s(?=\S*$)/.exec(half)?.index ?? -1;
    const end = sentenceEnd >= 0 ? sentenceEnd + 1 : wordEnd;
    const length = end >= 0 ? LONGEST / 2 + end : start.length;
    pieces.push(rest.slice(0, length).trimEnd());
    rest = rest.slice(length).trimStart();
  }
  return [...pieces, rest];
}
