import { normalizeInlineLatex } from './inlineLatex';

/** A text without its markdown, to be pasted where nobody reads markdown. */
export function markdownToPlainText(markdown: string): string {
  return normalizeInlineLatex(markdown)
    .replace(/```([\s\S]*?)```/g, (_, code: string) => code.replace(/^\w*\n?/, '').trim())
    .replace(/`([^`]+)`/g, '$1')
    .replace(/!\[[^\]]*\]\([^)]*\)/g, '')
    .replace(/\[([^\]]+)\]\(([^)]+)\)/g, '$1 ($2)')
    .replace(/^\s{0,3}#{1,6}\s+/gm, '')
    .replace(/^\s{0,3}>\s?/gm, '')
    .replace(/^\s*[-*+]\s+/gm, '- ')
    .replace(/(\*\*|__)(.+?)\1/g, '$2')
    .replace(/([*_])(.+?)\1/g, '$2')
    .replace(/\n{3,}/g, '\n\n')
    .split('\n')
    .map((line) => line.trimEnd())
    .join('\n')
    .trim();
}
