import { createInstance, type i18n } from 'i18next';
import { platform } from '../../platform';
import nb from '../../shared/nb.json';
import type { Settings, UiLanguage } from '../../shared/settings';
import { type TextKey, translatorOptions } from '../../shared/translations';

let mainI18n: i18n | null = null;

/** The text of a catalog key in the interface language; a key that no catalog holds comes back as itself. */
export function tMain(key: TextKey, values?: Record<string, string | number>): string {
  return mainI18n ? mainI18n.t(key, values) : key;
}

export async function initMainI18n(language: UiLanguage): Promise<void> {
  if (mainI18n) {
    await mainI18n.changeLanguage(language);
    return;
  }
  const created = createInstance();
  await created.init(translatorOptions(language, nb));
  mainI18n = created;
}

/** Every text looked up after this call is in the new language. */
export function setMainLanguage(language: UiLanguage): void {
  void mainI18n?.changeLanguage(language);
}

export function currentMainLanguage(): UiLanguage {
  return mainI18n ? uiLanguageOf(mainI18n.language) : osDefaultUiLanguage();
}

export function resolveUiLanguage(settings: Pick<Settings, 'uiLanguage'>): UiLanguage {
  return settings.uiLanguage ?? osDefaultUiLanguage();
}

export function osDefaultUiLanguage(): UiLanguage {
  try {
    return uiLanguageOf(platform.app.locale());
  } catch {
    return 'en';
  }
}

/** Readers of Nynorsk get Bokmål, which is far closer to them than English. */
function uiLanguageOf(locale: string): UiLanguage {
  return /^(nb|nn|no)/i.test(locale) ? 'nb' : 'en';
}
