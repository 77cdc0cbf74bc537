import type { InitOptions, ResourceKey } from 'i18next';
import en from './en.json';
import type { UiLanguage } from './settings';

/**
 * The key of a text, for tables of them. A counted text goes by its key without "_one" and "_other".
 * Keys built from a listed value are checked too (`lang.${code}`); one built from anything else, such as
 * the name of a user's own lens, takes a `defaultValue`.
 */
export type TextKey =
  KeysIn<typeof en> extends infer Key
    ? Key extends `${infer Counted}_${'one' | 'other'}`
      ? Key | Counted
      : Key
    : never;

type KeysIn<Texts> = {
  [Name in keyof Texts & string]: Texts[Name] extends string
    ? Name
    : `${Name}.${KeysIn<Texts[Name]>}`;
}[keyof Texts & string];

declare module 'i18next' {
  interface CustomTypeOptions {
    defaultNS: 'translation';
    resources: { translation: typeof en };
    nsSeparator: false;
    returnNull: false;
  }
}

/**
 * How every process reads the catalogs, so that a key gives the same text everywhere. English is always
 * there; a window loads the other one only when it speaks it.
 */
export function translatorOptions(language: UiLanguage, nb?: ResourceKey): InitOptions {
  return {
    lng: language,
    fallbackLng: 'en',
    resources: { en: { translation: en }, ...(nb && { nb: { translation: nb } }) },
    // The texts are in memory: starting and switching are complete when the call returns.
    initAsync: false,
    // Texts go to native menus, dialogs and files, and to React, which escapes them itself.
    interpolation: { escapeValue: false },
    returnNull: false,
    nsSeparator: false,
    showSupportNotice: false,
  };
}
