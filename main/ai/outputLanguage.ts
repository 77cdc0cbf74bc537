import type { LanguageCode } from '../../shared/settings';
import { getSettings } from '../core/settings';

/** As prompts name the languages. */
const LANGUAGE_NAMES: Record<Exclude<LanguageCode, 'auto'>, string> = {
  en: 'English',
  no: 'Norwegian',
  nb: 'Norwegian (Bokmål)',
  nn: 'Norwegian (Nynorsk)',
  sv: 'Swedish',
  da: 'Danish',
  fi: 'Finnish',
  is: 'Icelandic',
  de: 'German',
  fr: 'French',
  es: 'Spanish',
  it: 'Italian',
  nl: 'Dutch',
  pt: 'Portuguese',
  pl: 'Polish',
  cs: 'Czech',
  ru: 'Russian',
  ja: 'Japanese',
  zh: 'Chinese',
};

/**
 * The language that a model is to write in: the one asked for, the one fixed in the settings, else
 * the user's language that fits the transcript. None when the transcript's own language is to stay.
 */
export async function resolveOutputLanguage(
  transcriptLanguage?: string,
  explicit?: string,
): Promise<string | undefined> {
  if (explicit && explicit !== 'auto') return explicit;
  const { summaryLanguage, languages } = await getSettings();
  if (summaryLanguage && summaryLanguage !== 'auto') return summaryLanguage;
  const active = languages.filter((language) => language !== 'auto');
  const fitting = active.find((language) => sameFamily(language, transcriptLanguage));
  return fitting ?? active[0];
}

export function languageName(code: string): string {
  return Object.hasOwn(LANGUAGE_NAMES, code)
    ? LANGUAGE_NAMES[code as keyof typeof LANGUAGE_NAMES]
    : code;
}

/** Recognisers report "no" for either kind of written Norwegian. */
export function sameFamily(a: string, b: string | undefined): boolean {
  const norwegian = ['no', 'nb', 'nn'];
  return a === b || (b !== undefined && norwegian.includes(a) && norwegian.includes(b));
}
