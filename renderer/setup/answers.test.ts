import { expect, test } from 'vitest';
import type { LanguageCode } from '../../shared/settings';
import { settingsFrom, suggestUiLanguage, toggleLanguage } from './answers';

test.each<{
  when: string;
  before: [LanguageCode[], LanguageCode | null];
  toggled: LanguageCode;
  after: [LanguageCode[], LanguageCode | null];
}>([
  {
    when: 'the primary one is unchecked',
    before: [['en', 'no'], 'en'],
    toggled: 'en',
    after: [['no'], 'no'],
  },
  { when: 'the last one is unchecked', before: [['en'], 'en'], toggled: 'en', after: [[], null] },
  { when: 'one is checked', before: [[], null], toggled: 'de', after: [['de'], null] },
])('the spoken languages when $when', ({ before, toggled, after }) => {
  const [selected, primary] = before;
  expect(toggleLanguage({ selected, primary }, toggled)).toEqual({
    selected: after[0],
    primary: after[1],
  });
});

test('a Norwegian system that prefers English is greeted in Norwegian and keeps its order', () => {
  const selected: LanguageCode[] = ['en', 'no'];
  expect(suggestUiLanguage(selected)).toBe('nb');
  expect(
    settingsFrom({
      useCase: 'meetings',
      primary: 'no',
      selected,
      uiLanguage: 'nb',
      llm: { provider: 'mock' },
    }),
  ).toEqual({
    schemaVersion: 1,
    setupComplete: true,
    productMode: 'business',
    languages: ['no', 'en'],
    summaryLanguage: 'auto',
    whisperModel: 'large-v3-turbo-q5_0',
    uiLanguage: 'nb',
    llm: { provider: 'mock' },
  });
});
