/** Only the words of a user's text ever reach a query, so nothing in it is read as a command. */
export function wordsIn(text: string): string[] {
  return text.normalize('NFC').match(/[\p{L}\p{N}]+/gu) ?? [];
}
