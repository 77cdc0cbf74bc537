import { useMemo } from 'react';
import { cn } from '../ui/cn';
import { normalizeInlineLatex } from './inlineLatex';
import { markdownToHtml } from './markdown';

/** Shows markdown as a formatted text. */
export function MarkdownView({ source, className }: { source: string; className?: string }) {
  const html = useMemo(() => renderMarkdown(source), [source]);
  // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by `markdownToHtml`
  return <div className={cn('prose', className)} dangerouslySetInnerHTML={{ __html: html }} />;
}

function renderMarkdown(source: string): string {
  const text = normalizeInlineLatex(source);
  try {
    return markdownToHtml(text);
  } catch {
    return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
  }
}
