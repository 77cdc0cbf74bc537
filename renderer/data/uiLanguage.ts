import type { UiLanguage } from '../../shared/settings';
import { readStored } from './storage';

export const SUPPORTED_UI_LANGUAGES: readonly UiLanguage[] = ['en', 'nb'];
export const UI_LANGUAGE_KEY = 'orbelo.uiLanguage';

export function readUiLanguage(text: string | null): UiLanguage {
  return SUPPORTED_UI_LANGUAGES.find((language) => language === text) ?? 'en';
}

/** The settings arrive only after the first paint, so the language they held last is kept in the window's storage. */
export function readStoredUiLanguage(): UiLanguage {
  return readUiLanguage(readStored(UI_LANGUAGE_KEY));
}
