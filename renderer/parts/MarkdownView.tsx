import DOMPurify from 'dompurify';
import { Marked } from 'marked';
import { useMemo } from 'react';
import { cn } from '../ui/cn';
import { normalizeInlineLatex } from './inlineLatex';

/** Shows markdown as a formatted text. It may come from a language model or a stranger's lesson. */
export function MarkdownView({ source, className }: { source: string; className?: string }) {
  const html = useMemo(() => renderMarkdown(source), [source]);
  // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned in `renderMarkdown`
  return <div className={cn('prose', className)} dangerouslySetInnerHTML={{ __html: html }} />;
}

const converter = new Marked({
  gfm: true,
  breaks: true,
  renderer: { checkbox: ({ checked }) => (checked ? '☑ ' : '☐ ') },
});

function renderMarkdown(source: string): string {
  const text = normalizeInlineLatex(source);
  let html: string;
  try {
    html = converter.parse(text, { async: false });
  } catch {
    return escapeHtml(text);
  }
  return DOMPurify.sanitize(html, {
    USE_PROFILES: { html: true },
    FORBID_TAGS: ['style', 'form', 'input', 'button', 'select', 'textarea', 'dialog'],
    // With the window's own classes a text could pass for a part of the program.
    FORBID_ATTR: ['style', 'class', 'id', 'name'],
    ALLOW_DATA_ATTR: false,
  });
}

function escapeHtml(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}
