import { failure } from '../../../shared/failures';
import type { LanguageCode } from '../../../shared/settings';

/** What the speech programs have in common. */

const SHOWN_STDERR = 1200;

/** Carries all that the program said; the message has only the end of it. */
export function programFailure(program: string, what: string, stderr: string): Error {
  const lastWords = stderr.trim().slice(-SHOWN_STDERR);
  return Object.assign(failure('speech-program-failed', `${program} ${what}: ${lastWords}`), {
    stderr,
  });
}

export function stderrOf(error: unknown): string {
  return (error as { stderr?: string } | null)?.stderr ?? '';
}

/** They know Norwegian by the one code only. */
export function languageArgument(language: LanguageCode): string {
  return language === 'nb' ? 'no' : language;
}

/** The language that a result names. */
export function languageOf(code = ''): string {
  return /^[a-z]{2,16}$/.test(code) ? code : 'unknown';
}
