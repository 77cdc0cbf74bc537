/** Two lines with the same normalised text say the same thing: only words and digits count. */
export function normalizeTranscriptLine(text: string): string {
  return text
    .toLowerCase()
    .replace(/[^\p{L}\p{N} ]+/gu, ' ')
    .split(/\s+/)
    .filter(Boolean)
    .join(' ');
}

const SUBSTANTIAL_WORDS = 3;

/** Shorter lines, such as "yes" or "thank you", are repeated in real talk too. */
export function isSubstantialTranscriptLine(normalized: string): boolean {
  return normalized.split(' ').length >= SUBSTANTIAL_WORDS;
}
