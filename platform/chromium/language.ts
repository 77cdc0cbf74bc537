/** In which the layer writes what it draws itself; it follows the application menu. */
export type Language = 'en' | 'nb';

let language: Language = 'en';

export function setLanguage(value: Language): void {
  language = value;
}

export function inLanguage<T>(texts: Record<Language, T>): T {
  return texts[language];
}
