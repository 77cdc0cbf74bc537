import { Lexer, type Token } from 'marked';

/** A text without its markdown, to be pasted where nobody reads markdown. */
export function markdownToPlainText(markdown: string): string {
  // Long gaps go first: the patterns after that would try each of their lines anew.
  return markdown
    .replaceAll('\r\n', '\n')
    .replace(/```([\s\S]*?)```/g, (_, code: string) => code.replace(/^\w*\n?/, '').trim())
    .replace(/\n\s*\n/g, '\n\n')
    .replace(/^\s{0,3}#{1,6}\s+/gm, '')
    .replace(/^\s{0,3}>\s?/gm, '')
    .replace(/^\s*[-*+]\s+/gm, '- ')
    .replace(/\n{3,}/g, '\n\n')
    .split('\n')
    .map((line) => textOf(Lexer.lexInline(line)).trimEnd())
    .join('\n')
    .trim();
}

/** Marks that mean nothing stay: those of "2 * 3" or "plan_2024_final". */
function textOf(tokens: Token[]): string {
  return tokens
    .map((token) => {
      switch (token.type) {
        case 'strong':
        case 'em':
          return textOf(token.tokens ?? []);
        case 'link':
          return token.raw.startsWith('[') ? `${token.text} (${token.href})` : token.text;
        case 'image':
          return '';
        case 'codespan':
        case 'escape':
          return token.text;
        default:
          return token.raw;
      }
    })
    .join('');
}
