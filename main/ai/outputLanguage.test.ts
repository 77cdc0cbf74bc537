import { expect, test } from 'vitest';
import type { LanguageCode } from '../../shared/settings';
import { patchSettings } from '../core/settings';
import { resolveOutputLanguage } from './outputLanguage';

test.each<{
  languages: LanguageCode[];
  fixed?: LanguageCode;
  spoken?: string;
  asked?: string;
  written: string | undefined;
}>([
  { languages: ['en', 'nb'], spoken: 'no', written: 'nb' },
  { languages: ['en', 'de'], spoken: 'fr', written: 'en' },
  { languages: ['auto'], spoken: 'fr', written: undefined },
  { languages: ['en'], fixed: 'de', spoken: 'en', asked: 'auto', written: 'de' },
  { languages: ['en'], fixed: 'de', asked: 'sv', written: 'sv' },
])('$languages, fixed $fixed, spoken $spoken, asked $asked: $written', async (given) => {
  await patchSettings({ languages: given.languages, summaryLanguage: given.fixed });
  expect(await resolveOutputLanguage(given.spoken, given.asked)).toBe(given.written);
});
