/** Only the words of a user's text ever reach a query, so nothing in it is read as a command. */
export function wordsIn(text: string): string[] {
  return text.normalize('NFC').match(/[\p{L}\p{N}][\p{L}\p{N}\p{M}]*/gu) ?? [];
}

/**
 * Japanese, Chinese and Thai are written without blanks. Each character becomes a word of its own, or
 * a word could only be found at the beginning of a sentence.
 */
export function separated(text: string): string {
  return text.replace(new RegExp(WITHOUT_BLANKS, 'gu'), ' $& ');
}

export const WITHOUT_BLANKS = '[\\p{scx=Han}\\p{scx=Hira}\\p{scx=Kana}\\p{scx=Thai}]';
