import DOMPurify from 'dompurify';
import { Marked } from 'marked';

const converter = new Marked({
  gfm: true,
  breaks: true,
  renderer: { checkbox: ({ checked }) => (checked ? '☑ ' : '☐ ') },
});

/** HTML that is safe to show: the text may come from a language model or a stranger's lesson. */
export function markdownToHtml(source: string): string {
  return clean(converter.parse(source, { async: false }));
}

export interface MarkdownBlock {
  raw: string;
  html: string;
  /** The raw texts of a list's items. */
  items: string[];
}

/** The paragraphs, lists and other blocks of a text. Their raw texts together are the text. */
export function markdownBlocks(source: string): MarkdownBlock[] {
  const tokens = converter.lexer(source);
  return tokens.map((token) => ({
    raw: token.raw,
    html: clean(converter.parser([token])),
    items: token.type === 'list' ? token.items.map(({ raw }: { raw: string }) => raw) : [],
  }));
}

function clean(html: string): string {
  return DOMPurify.sanitize(html, {
    USE_PROFILES: { html: true },
    FORBID_TAGS: ['style', 'form', 'input', 'button', 'select', 'textarea', 'dialog'],
    // With the window's own classes a text could pass for a part of the program.
    FORBID_ATTR: ['style', 'class', 'id', 'name'],
    ALLOW_DATA_ATTR: false,
  });
}
