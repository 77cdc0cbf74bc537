import { markdownToPlainText } from '../../shared/plainText';
import { normalizeInlineLatex } from './inlineLatex';

/** As `markdownToPlainText`, with the formulas written out. */
export function toPlainText(markdown: string): string {
  return markdownToPlainText(normalizeInlineLatex(markdown));
}
