/** The system's preferred languages, best first; empty when it doesn't say. */
export function preferredLanguages(): string[] {
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env;
  const named = [...(LANGUAGE ?? '').split(':'), LC_ALL || LC_MESSAGES || LANG];
  const languages = named.flatMap((text) => languageTag(text) ?? []);
  if (languages.length > 0 || process.platform === 'linux') return [...new Set(languages)];
  return [Intl.DateTimeFormat().resolvedOptions().locale];
}

/** How the system writes dates and numbers, which need not be in the language of its texts. */
export function formatLocale(): string | null {
  const { LC_ALL, LC_TIME, LANG } = process.env;
  const named = languageTag(LC_ALL || LC_TIME || LANG);
  if (named || process.platform === 'linux') return named;
  return Intl.DateTimeFormat().resolvedOptions().locale;
}

/** From names such as "nb_NO.UTF-8"; "C" stands for none. */
function languageTag(name = ''): string | null {
  const tag = name.replace(/[.@].*/, '').replace('_', '-');
  return ['', 'C', 'POSIX'].includes(tag) ? null : tag;
}
