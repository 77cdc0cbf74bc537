import i18n from 'i18next';
import { initReactI18next } from 'react-i18next';
import type { UiLanguage } from '../../shared/settings';
import { translatorOptions } from '../../shared/translations';
import { writeStored } from './storage';
import { readStoredUiLanguage, readUiLanguage, UI_LANGUAGE_KEY } from './uiLanguage';

void i18n.use(initReactI18next).init(translatorOptions(readStoredUiLanguage()));
// Module tests have no window.
if (typeof window !== 'undefined') followLanguage();

/** Switches every text of this window at once, and of the other windows through the storage they share. */
export function applyUiLanguage(language: UiLanguage): void {
  if (i18n.language !== language) void i18n.changeLanguage(language);
  writeStored(UI_LANGUAGE_KEY, language);
}

/** Writes every date of the windows: in the window's language, in the order and clock of the user's region. */
export function formatDate(
  date: Date | number,
  options: Intl.DateTimeFormatOptions = { year: 'numeric', month: 'short', day: 'numeric' },
): string {
  const key = JSON.stringify([i18n.language, options]);
  let formatter = formatters.get(key);
  if (!formatter) {
    // The browser's own language says nothing: it always speaks English. Its locale is the system's.
    const { region } = new Intl.Locale(Intl.DateTimeFormat().resolvedOptions().locale);
    const locale = region ? `${i18n.language}-${region}` : i18n.language;
    formatter = new Intl.DateTimeFormat(locale, options);
    formatters.set(key, formatter);
  }
  return formatter.format(date);
}

/** Making one takes far longer than using it, and lists show many dates. */
const formatters = new Map<string, Intl.DateTimeFormat>();

function followLanguage(): void {
  i18n.on('languageChanged', (language) => {
    document.documentElement.lang = language;
  });
  window.addEventListener('storage', (event) => {
    if (event.key === UI_LANGUAGE_KEY) void i18n.changeLanguage(readUiLanguage(event.newValue));
  });
}

export default i18n;
