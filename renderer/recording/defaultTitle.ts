import { formatDateTime } from '../data/format';
import i18n from '../data/i18n';

/** What a recording is called until it has a title: "2 Jun 2025, 09:04 session". */
export function defaultTitle(): string {
  return `${formatDateTime(new Date().toISOString())} ${i18n.t('recording.sessionLabel')}`;
}

/** Whether the program made this title up, so that a suggested one may take its place unasked. */
export function looksDefaultTitle(title: string): boolean {
  const trimmed = title.trim();
  // In either language: the window may speak another one than when the title was made.
  return (
    trimmed === '' ||
    /(?<!\p{L})(session|økt)$/iu.test(trimmed) ||
    /^(recording|untitled|new recording)\b/i.test(trimmed)
  );
}
