/** Joins class names and leaves out the empty ones. Where looks conflict the caller's wins (see kit.css). */
export function cn(...classes: (string | false | null | undefined)[]): string {
  return classes.filter(Boolean).join(' ');
}
