/** A text of the catalog without the sign before it: the kit draws an icon in its place. */
export function plainLabel(text: string): string {
  return text.replace(/^[^\p{L}]+/u, '');
}
