import i18n from './i18n';

type Words = { [name: string]: string | Words };

/** The words of the built-in relation types: stored in English, shown in the window's language. */
export function shownWord(stored: string): string {
  return translation('en', i18n.language, stored);
}

/** Written in a field by someone who sees the translation. */
export function storedWord(shown: string): string {
  return translation(i18n.language, 'en', shown);
}

function translation(from: string, to: string, text: string): string {
  if (from === to) return text;
  return wordsIn(to)[wordsIn(from).indexOf(text)] ?? text;
}

/** In the order of the catalogs, which is the same in both. */
function wordsIn(language: string): string[] {
  return leaves(i18n.getResource(language, 'translation', 'relations.builtin') ?? {});
}

function leaves(words: Words): string[] {
  return Object.values(words).flatMap((word) => (typeof word === 'string' ? word : leaves(word)));
}
