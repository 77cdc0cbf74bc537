/** Whether the program made this title up, so that a suggested one may take its place unasked. */
export function looksDefaultTitle(title: string): boolean {
  const trimmed = title.trim();
  return trimmed === '' || /\bsession$|^(recording|untitled|new recording)\b/i.test(trimmed);
}
