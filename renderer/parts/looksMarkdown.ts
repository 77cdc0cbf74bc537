/** A list, heading, code block or table at the start of a line. */
const BLOCK = /^[^\S\n]*(?:[-*+]\s|\d+\.\s|#{1,6}\s|```|\|)/m;

const BOLD = /\*\*[^*\n]+\*\*/;

export function looksMarkdown(text: string): boolean {
  return BLOCK.test(text) || BOLD.test(text);
}
