import i18n from 'i18next';
import { initReactI18next } from 'react-i18next';
import type { UiLanguage } from '../../shared/settings';
import { translatorOptions } from '../../shared/translations';
import { writeStored } from './storage';
import { readStoredUiLanguage, readUiLanguage, UI_LANGUAGE_KEY } from './uiLanguage';

void i18n.use(initReactI18next).init(translatorOptions('en'));
let wanted: UiLanguage = 'en';

/** Settles once the window speaks as it last did; null when it does already. */
export const firstWords = readStoredUiLanguage() === 'en' ? null : speak(readStoredUiLanguage());

// Module tests have no window.
if (typeof window !== 'undefined') followLanguage();

/** Switches every text of this window, and of the other windows through the storage they share. */
export function applyUiLanguage(language: UiLanguage): Promise<void> {
  writeStored(UI_LANGUAGE_KEY, language);
  return speak(language);
}

/** Norwegian is a script of its own, which English windows never load. Should it fail, they go on as they are. */
async function speak(language: UiLanguage): Promise<void> {
  wanted = language;
  if (language === 'nb' && !i18n.hasResourceBundle('nb', 'translation')) {
    try {
      const { default: texts } = await import('../../shared/nb.json');
      i18n.addResourceBundle('nb', 'translation', texts);
    } catch (failure) {
      return console.warn('[window] the texts could not be loaded:', failure);
    }
  }
  if (wanted === language && i18n.language !== language) await i18n.changeLanguage(language);
}

/** In the alphabet of the window's language: Norwegian ends with Å. */
export function compareNames(a: { name: string }, b: { name: string }): number {
  if (collator?.language !== i18n.language) {
    collator = { language: i18n.language, compare: new Intl.Collator(i18n.language).compare };
  }
  return collator.compare(a.name, b.name);
}

let collator: { language: string; compare: (a: string, b: string) => number } | undefined;

function followLanguage(): void {
  i18n.on('languageChanged', (language) => {
    document.documentElement.lang = language;
  });
  window.addEventListener('storage', (event) => {
    if (event.key === UI_LANGUAGE_KEY) void speak(readUiLanguage(event.newValue));
  });
}

export default i18n;
