import { separated, WITHOUT_BLANKS } from '../words';

const WORDS = 12;
const WORDS_BEFORE = 4;
const LONGEST = 160;
const LONGEST_BEFORE = 40;

const WORD_START = `(?:(?<![\\p{L}\\p{N}\\p{M}])|(?<=${WITHOUT_BLANKS}))`;

/** Finds where the successive words begin in a text, in any case. The last one may go on. */
export function beginningOf(words: string[]): RegExp {
  // Letters, digits and their marks only, so none of them means anything to the expression.
  const parts = separated(words.join(' ')).trim().split(/\s+/);
  const touches = parts.map((part) => new RegExp(WITHOUT_BLANKS, 'u').test(part));
  const pattern = parts.map((part, place) => {
    if (place === 0) return touches[0] ? part : WORD_START + part;
    return `[^\\p{L}\\p{N}]${touches[place - 1] || touches[place] ? '*' : '+'}${part}`;
  });
  return new RegExp(pattern.join(''), 'iu');
}

/**
 * A few words around the first find, and its offset in the text. Without one, as for a text that is
 * only about the same thing, the snippet begins where the text does.
 */
export function snippetOf(text: string, beginnings: RegExp[]): { text: string; offset: number } {
  const places = beginnings
    .map((beginning) => text.search(beginning))
    .filter((place) => place >= 0);
  const offset = places.length > 0 ? Math.min(...places) : 0;
  const from = startBefore(text, offset);
  const to = endAfter(text, from, offset);
  // Cut between characters, an emoji can lose half of itself.
  const shown = text.slice(from, to).replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, '');
  return { text: `${from > 0 ? '…' : ''}${shown}${to < text.length ? '…' : ''}`, offset };
}

/** Whole words, as far as there are any: a Japanese sentence is cut between its characters. */
function startBefore(text: string, offset: number): number {
  let start = offset;
  for (let word = 0; word < WORDS_BEFORE && start > 0; word++) {
    const before = text.lastIndexOf(' ', start - 2) + 1;
    if (offset - before > LONGEST_BEFORE) break;
    start = before;
  }
  const isCut = start === offset && offset > 0;
  return isCut ? Math.max(0, offset - LONGEST_BEFORE) : start;
}

function endAfter(text: string, from: number, offset: number): number {
  let end = from;
  for (let word = 0; word < WORDS && end < text.length; word++) {
    const blank = text.indexOf(' ', end + 1);
    const next = blank < 0 ? text.length : blank;
    if (next - from > LONGEST) break;
    end = next;
  }
  return end > offset ? end : Math.min(text.length, from + LONGEST);
}
