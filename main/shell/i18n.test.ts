import { beforeEach, expect, test, vi } from 'vitest';

const system = vi.hoisted(() => ({ locale: 'en-US' }));
vi.mock('../../platform', () => ({ platform: { app: { locale: () => system.locale } } }));

// Each test starts like the program does, without a translator.
let i18n: typeof import('./i18n');
beforeEach(async () => {
  vi.resetModules();
  i18n = await import('./i18n');
});

test.each([
  { locale: 'nn-NO', language: 'nb' },
  { locale: 'NB_NO', language: 'nb' },
  { locale: 'no', language: 'nb' },
  { locale: 'en-NO', language: 'en' },
  { locale: 'de-DE', language: 'en' },
  { locale: '', language: 'en' },
])('a system in "$locale" is spoken to in $language until the user chooses', (given) => {
  system.locale = given.locale;
  expect(i18n.resolveUiLanguage({})).toBe(given.language);
  expect(i18n.resolveUiLanguage({ uiLanguage: 'en' })).toBe('en');
});

test('a text looked up right after a switch is in the new language', async () => {
  await i18n.initMainI18n('en');
  expect(i18n.tMain('menu.about', { app: 'Orbelo' })).toBe('About Orbelo');
  i18n.setMainLanguage('nb');
  expect(i18n.tMain('menu.about', { app: 'Orbelo' })).toBe('Om Orbelo');
  expect(i18n.currentMainLanguage()).toBe('nb');
  await i18n.initMainI18n('en');
  expect(i18n.tMain('menu.session.heading')).toBe('Session');
});

test('without a translator every text is its key, in the language of the system', () => {
  system.locale = 'nb-NO';
  i18n.setMainLanguage('en');
  expect(i18n.tMain('menu.edit')).toBe('menu.edit');
  expect(i18n.currentMainLanguage()).toBe('nb');
});
