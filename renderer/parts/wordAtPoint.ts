/** The word under a point of the window; empty where there is none. */
export function wordAtPoint(x: number, y: number): string {
  const caret = document.caretPositionFromPoint(x, y);
  return caret?.offsetNode instanceof Text ? wordAround(caret.offsetNode.data, caret.offset) : '';
}

/** The letters, digits, apostrophes and hyphens on both sides of a place in a text. */
export function wordAround(text: string, offset: number): string {
  const isPart = (index: number) => /[\p{L}\p{N}'-]/u.test(text[index] ?? '');
  let start = offset;
  let end = offset;
  while (isPart(start - 1)) start--;
  while (isPart(end)) end++;
  return text.slice(start, end);
}
