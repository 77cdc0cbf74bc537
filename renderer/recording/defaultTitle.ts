import { formatDate } from '../data/i18n';

/** What a recording is called until it has a title: "2 Jun 2025, 09:04 session". */
export function defaultTitle(): string {
  return `${formatDate(new Date(), { dateStyle: 'medium', timeStyle: 'short' })} session`;
}

/** Whether the program made this title up, so that a suggested one may take its place unasked. */
export function looksDefaultTitle(title: string): boolean {
  const trimmed = title.trim();
  return trimmed === '' || /\bsession$|^(recording|untitled|new recording)\b/i.test(trimmed);
}
