import type { Settings } from './settings';

// What can be chosen, as plain values. The windows take it from here rather than from the schemas
// made of it, which would hold up their first picture.

export const SPACES = ['business', 'study', 'legal'] as const;

export const PRODUCT_MODES = [...SPACES, 'both'] as const;

export const LANGUAGE_CODES = [
  'auto',
  'en',
  'no',
  'nb',
  'nn',
  'sv',
  'da',
  'fi',
  'is',
  'de',
  'fr',
  'es',
  'it',
  'nl',
  'pt',
  'pl',
  'cs',
  'ru',
  'ja',
  'zh',
] as const;
type LanguageCode = (typeof LANGUAGE_CODES)[number];

/** The languages to choose from for meetings. "no" stands for all spoken Norwegian. */
export const ALL_LANGUAGES: readonly LanguageCode[] = LANGUAGE_CODES.filter(
  (code) => code !== 'auto' && code !== 'nb' && code !== 'nn',
);

/** Undefined for anything else than a language's code. */
export function languageCode(text: string | undefined): LanguageCode | undefined {
  return LANGUAGE_CODES.find((code) => code === text);
}

export const SEARCH_KINDS = ['transcript', 'summary', 'task', 'decision', 'mention'] as const;

/** What the directory holds. */
export const ENTITY_KINDS = ['person', 'organisation', 'project'] as const;

/** The inputs of a form that is built from data. */
export const PROPERTY_FIELD_TYPES = ['text', 'date', 'longtext'] as const;

/** Of relation types, lenses and artifact types. */
export const HUES = ['sky', 'amber', 'emerald', 'violet', 'rose', 'cyan', 'indigo'] as const;

/** Of exported Word documents: the accent of paper, whatever palette the windows have. */
export const DEFAULT_HEADING_COLOR = '#0E7490';

export const SETTINGS_VERSION = 1;

export function defaultSettings(): Settings {
  return {
    schemaVersion: SETTINGS_VERSION,
    setupComplete: false,
    languages: ['en'],
    summaryLanguage: 'auto',
    whisperModel: 'large-v3-turbo-q5_0',
    llm: { provider: 'ollama', ollamaModel: 'gemma4:latest' },
  };
}
