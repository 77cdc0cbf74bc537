import type { TranscriptWire } from '../../shared/contracts/transcription';

type Utterances = TranscriptWire['utterances'];

const MOST_TERMS = 8;
const COMMON_WORDS = new Set(['with', 'that', 'this', 'skal']);

/**
 * When a task, a decision or another item was spoken of: where it was drawn from, else where most of
 * its words were said.
 */
export function workItemStartSec(
  transcript: Pick<TranscriptWire, 'utterances'> | null | undefined,
  sources: readonly string[],
  texts: readonly string[],
): number | undefined {
  if (!transcript) return undefined;
  const { startSecOf, lines } = indexOf(transcript.utterances);
  const source = sources.find((id) => startSecOf.has(id));
  if (source !== undefined) return startSecOf.get(source);

  const terms = texts.flatMap(significantTerms).slice(0, MOST_TERMS);
  let best = { said: 0, startSec: undefined as number | undefined };
  for (const { text, startSec } of terms.length > 0 ? lines() : []) {
    const said = terms.filter((term) => text.includes(term)).length;
    if (said > best.said) best = { said, startSec };
  }
  return best.startSec;
}

export function significantTerms(text: string): string[] {
  return normalizeSearchText(text)
    .split(' ')
    .filter((word) => word.length >= 4 && !COMMON_WORDS.has(word));
}

/** Letters and digits only, in lower case, with single spaces between the words. */
export function normalizeSearchText(text: string): string {
  return text
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();
}

/** Made once for all items of a transcript; the words only when an item names no source. */
const indexes = new WeakMap<Utterances, ReturnType<typeof createIndex>>();

function indexOf(utterances: Utterances) {
  const known = indexes.get(utterances) ?? createIndex(utterances);
  indexes.set(utterances, known);
  return known;
}

function createIndex(utterances: Utterances) {
  let lines: { text: string; startSec: number }[] | undefined;
  return {
    startSecOf: new Map(utterances.map(({ id, startSec }) => [id, startSec])),
    lines() {
      lines ??= utterances.map(({ text, startSec }) => ({
        text: normalizeSearchText(text),
        startSec,
      }));
      return lines;
    },
  };
}
