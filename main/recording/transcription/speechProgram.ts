import { type FailureCode, failure } from '../../../shared/failures';
import type { LanguageCode } from '../../../shared/settings';

/** What the speech programs have in common. */

const SHOWN_STDERR = 1200;

/** Carries all that the program said; the message has only the end of it. */
export function programFailure(
  program: string,
  what: string,
  stderr: string,
  endedBy: string | null = null,
): Error {
  const words = `${program} ${what}: ${stderr.trim().slice(-SHOWN_STDERR)}`;
  return Object.assign(failure(reasonOf(stderr, endedBy), words), { stderr });
}

function reasonOf(stderr: string, endedBy: string | null): FailureCode {
  // The system kills what takes more memory than there is.
  if (endedBy === 'SIGKILL' || /bad.?alloc|failed to allocate|out of memory/i.test(stderr)) {
    return 'out-of-memory';
  }
  // Some damage makes the program crash before it can say so: then it never came to the model's size.
  const isDamaged =
    stderr.includes('failed to load model') ||
    (stderr.includes('whisper_model_load') && !/model size += +(?!0\.00)/.test(stderr));
  return isDamaged ? 'speech-model-damaged' : 'speech-program-failed';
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
