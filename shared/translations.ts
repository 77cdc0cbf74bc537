import type { InitOptions } from 'i18next';
import en from './en.json';
import nb from './nb.json';
import type { UiLanguage } from './settings';

/** How every process reads the two catalogs, so that a key gives the same text everywhere. */
export function translatorOptions(language: UiLanguage): InitOptions {
  return {
    lng: language,
    fallbackLng: 'en',
    resources: { en: { translation: en }, nb: { translation: nb } },
    // Both languages are in memory: starting and switching are complete when the call returns.
    initAsync: false,
    // Texts go to native menus, dialogs and files, and to React, which escapes them itself.
    interpolation: { escapeValue: false },
    returnNull: false,
    nsSeparator: false,
    showSupportNotice: false,
  };
}
