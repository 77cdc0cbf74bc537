import { wordRegex } from '../../shared/words';

const MOST_SIMILAR = 12;
/** Runs of letters and digits; a contraction and a hyphenated word are one. */
const WORD = /[\p{L}\p{N}]+(?:['-][\p{L}\p{N}]+)*/gu;

/** Whole words only: "cat" doesn't occur in "catalogue". */
export function countIn(text: string, term: string): number {
  return term ? (text.match(wordRegex(term))?.length ?? 0) : 0;
}

export function replaceIn(text: string, variants: readonly string[], to: string): string {
  return variants
    .filter((variant) => variant && variant.toLowerCase() !== to.toLowerCase())
    .reduce((changed, variant) => changed.replace(wordRegex(variant), () => to), text);
}

/** How often each word occurs, in the order of their first occurrence. Capitals make another word. */
export function tokenize(utterances: readonly { text: string }[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { text } of utterances) {
    for (const word of text.match(WORD) ?? []) counts.set(word, (counts.get(word) ?? 0) + 1);
  }
  return counts;
}

export interface SimilarWord {
  word: string;
  count: number;
}

/** Words of the transcript that may be the same one, misheard in another way; the likeliest first. */
export function similarWords(
  counts: ReadonlyMap<string, number>,
  misheard: string,
  correct: string,
): SimilarWord[] {
  const wanted = misheard.toLowerCase();
  if (wanted.length < 2) return [];
  const farthest = wanted.length <= 4 ? 1 : 2;
  const known = new Set([wanted, correct.toLowerCase()]);
  return [...counts]
    .flatMap(([word, count]) => {
      const lower = word.toLowerCase();
      if (known.has(lower) || Math.abs(lower.length - wanted.length) > farthest) return [];
      const distance = levenshtein(lower, wanted);
      return distance <= farthest ? [{ word, count, distance }] : [];
    })
    .sort((a, b) => a.distance - b.distance || b.count - a.count)
    .slice(0, MOST_SIMILAR)
    .map(({ word, count }) => ({ word, count }));
}

/** How many letters have to be put in, taken out or changed to make one word of the other. */
export function levenshtein(a: string, b: string): number {
  let row = Array.from({ length: b.length + 1 }, (_, index) => index);
  for (let i = 1; i <= a.length; i++) {
    const next = [i];
    for (let j = 1; j <= b.length; j++) {
      const changed = row[j - 1]! + (a[i - 1] === b[j - 1] ? 0 : 1);
      next.push(Math.min(changed, row[j]! + 1, next[j - 1]! + 1));
    }
    row = next;
  }
  return row[b.length]!;
}
