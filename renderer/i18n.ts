import i18n from 'i18next';
import { initReactI18next } from 'react-i18next';
import type { UiLanguage } from '../shared/settings';
import { translatorOptions } from '../shared/translations';

export const SUPPORTED_UI_LANGUAGES: readonly UiLanguage[] = ['en', 'nb'];
export const UI_LANGUAGE_KEY = 'orbelo.uiLanguage';

// The settings arrive only after the first paint, so the language they held last is kept in the window's storage.
void i18n.use(initReactI18next).init(translatorOptions(readStoredUiLanguage()));
// Module tests have no window.
if (typeof window !== 'undefined') followLanguage();

/** Switches every text of this window at once, and of the other windows through the storage they share. */
export function applyUiLanguage(language: UiLanguage): void {
  if (i18n.language !== language) void i18n.changeLanguage(language);
  try {
    localStorage.setItem(UI_LANGUAGE_KEY, language);
  } catch {
    // The settings hold the language too.
  }
}

export function readUiLanguage(text: string | null): UiLanguage {
  return SUPPORTED_UI_LANGUAGES.find((language) => language === text) ?? 'en';
}

export function formatDate(
  date: Date | number,
  options: Intl.DateTimeFormatOptions = { year: 'numeric', month: 'short', day: 'numeric' },
): string {
  const key = JSON.stringify([locale(), options]);
  let formatter = formatters.get(key);
  if (!formatter) {
    formatter = new Intl.DateTimeFormat(locale(), options);
    formatters.set(key, formatter);
  }
  return formatter.format(date);
}

/** Making one takes far longer than using it, and lists show many dates. */
const formatters = new Map<string, Intl.DateTimeFormat>();

/** The region's own form of the window's language, such as "en-GB", when the system has one. */
function locale(): string {
  const preferred = globalThis.navigator?.languages ?? [];
  return preferred.find((tag) => tag.split('-')[0] === i18n.language) ?? i18n.language;
}

function readStoredUiLanguage(): UiLanguage {
  try {
    return readUiLanguage(localStorage.getItem(UI_LANGUAGE_KEY));
  } catch {
    return 'en';
  }
}

function followLanguage(): void {
  const nameLanguage = () => {
    document.documentElement.lang = i18n.language;
  };
  nameLanguage();
  i18n.on('languageChanged', nameLanguage);
  window.addEventListener('storage', (event) => {
    if (event.key === UI_LANGUAGE_KEY) void i18n.changeLanguage(readUiLanguage(event.newValue));
  });
}

export default i18n;
