import { defaultSettings, SETTINGS_VERSION } from '../../shared/choices';
import type { ProductMode, Space } from '../../shared/session';
import type { LanguageCode, ModelId, Settings, UiLanguage } from '../../shared/settings';
import type { IconName } from '../ui/icons';

/** The one speech model that the wizard offers. */
export const SETUP_MODEL: ModelId = 'large-v3-turbo-q5_0';

export const DEFAULT_OLLAMA_MODEL = defaultSettings().llm?.ollamaModel ?? 'gemma4:latest';

export type UseCase = 'study' | 'meetings' | 'legal' | 'both';

interface UseCaseTraits {
  icon: IconName;
  productMode: ProductMode;
  /** Where the main window opens; without one it stays where it is. */
  landing?: Space;
}

/** In the order in which they are offered. */
export const USE_CASES: Readonly<Record<UseCase, UseCaseTraits>> = {
  study: { icon: 'graduation-cap', productMode: 'study', landing: 'study' },
  meetings: { icon: 'mic', productMode: 'business' },
  legal: { icon: 'scale', productMode: 'legal', landing: 'legal' },
  both: { icon: 'sparkles', productMode: 'both' },
};

/** The languages spoken in meetings, in the order in which they were chosen. */
export interface SpokenLanguages {
  selected: readonly LanguageCode[];
  primary: LanguageCode | null;
}

export function suggestUiLanguage(languages: readonly LanguageCode[]): UiLanguage {
  return languages.includes('no') ? 'nb' : 'en';
}

/** Checking a language never makes it the primary one; unchecking the primary one hands on to the first left. */
export function toggleLanguage(
  { selected, primary }: SpokenLanguages,
  code: LanguageCode,
): SpokenLanguages {
  if (!selected.includes(code)) return { selected: [...selected, code], primary };
  const left = selected.filter((other) => other !== code);
  return { selected: left, primary: primary === code ? (left[0] ?? null) : primary };
}

/** The settings that a new user starts with. */
export function settingsFrom(answers: {
  useCase: UseCase;
  primary: LanguageCode;
  selected: readonly LanguageCode[];
  uiLanguage: UiLanguage;
  llm: Settings['llm'];
}): Settings {
  const { useCase, primary, selected, uiLanguage, llm } = answers;
  return {
    ...defaultSettings(),
    schemaVersion: SETTINGS_VERSION,
    setupComplete: true,
    productMode: USE_CASES[useCase].productMode,
    languages: [primary, ...selected.filter((code) => code !== primary)],
    whisperModel: SETUP_MODEL,
    uiLanguage,
    llm,
  };
}
