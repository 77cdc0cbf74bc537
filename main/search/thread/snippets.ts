const WORDS = 12;
const WORDS_BEFORE = 4;

/** Finds where one of the phrases begins in a text, in any case, at the start of a word. */
export function wordBeginnings(phrases: string[][] = []): RegExp | null {
  if (phrases.length === 0) return null;
  // Words are letters and digits only, so none of them means anything to the expression.
  const any = phrases.map((words) => words.join('[^\\p{L}\\p{N}]+')).join('|');
  return new RegExp(`(?<![\\p{L}\\p{N}])(?:${any})`, 'iu');
}

/**
 * A few words around the first find, and its offset in the text. Without one, as for a text that is
 * only about the same thing, the snippet begins where the text does.
 */
export function snippetOf(
  text: string,
  beginnings: RegExp | null,
): { text: string; offset: number } {
  const offset = beginnings?.exec(text)?.index ?? 0;
  const words = text.split(' ');
  const found = text.slice(0, offset).split(' ').length - 1;
  const from = Math.max(0, found - WORDS_BEFORE);
  const to = from + WORDS;
  const shown = words.slice(from, to).join(' ');
  return { text: `${from > 0 ? '…' : ''}${shown}${to < words.length ? '…' : ''}`, offset };
}
