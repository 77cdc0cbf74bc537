import { LanguageCode } from '../../../shared/settings';
import { getSettings } from '../../core/settings';
import { readSession } from '../../store/sessions';

/** What the recogniser is told to expect; "auto" lets it find out. */
export async function spokenLanguage(
  sessionId: string,
  asked?: LanguageCode,
): Promise<LanguageCode> {
  if (asked) return asked;
  const { language } = await readSession(sessionId);
  const { lastTranscribeLanguage, languages } = await getSettings();
  return LanguageCode.safeParse(language).data ?? lastTranscribeLanguage ?? languages[0] ?? 'auto';
}
