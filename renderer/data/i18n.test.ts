import { expect, test, vi } from 'vitest';

test.each([
  { stored: 'nb', save: 'Lagre', date: '5. mars 2024' },
  { stored: 'NB', save: 'Save', date: 'Mar 5, 2024' },
  { stored: null, save: 'Save', date: 'Mar 5, 2024' },
])('a window that last spoke "$stored" starts with "$save"', async ({ stored, save, date }) => {
  const storage = { getItem: () => stored, setItem: vi.fn() };
  vi.stubGlobal('localStorage', storage);
  vi.resetModules();
  const { default: i18n, applyUiLanguage, firstWords } = await import('./i18n');
  const { formatDate } = await import('./format');
  await firstWords;
  const { UI_LANGUAGE_KEY } = await import('./uiLanguage');
  expect(i18n.t('common.save')).toBe(save);
  expect(formatDate(new Date(2024, 2, 5))).toBe(date);

  const other = save === 'Save' ? 'nb' : 'en';
  await applyUiLanguage(other);
  expect(i18n.t('common.save')).not.toBe(save);
  expect(storage.setItem).toHaveBeenLastCalledWith(UI_LANGUAGE_KEY, other);
});
