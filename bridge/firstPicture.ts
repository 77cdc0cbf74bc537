import { element } from '../platform/page/element';
import {
  applyThemeToDocument,
  readStoredTheme,
  systemPrefersDark,
  themeAttributes,
} from '../renderer/data/theme';
import { readStoredUiLanguage } from '../renderer/data/uiLanguage';
import { common as en } from '../shared/en.json';
import { common as nb } from '../shared/nb.json';
import { windowRole } from '../shared/windowRole';

/**
 * The page's own script takes a while to load. Until then the window shows what the script will show
 * first, in the theme and the language that the user last had.
 */
export function showFirstPicture(): void {
  const language = readStoredUiLanguage();
  document.documentElement.lang = language;
  applyThemeToDocument(themeAttributes(readStoredTheme(), systemPrefersDark()));
  if (windowRole(location.search) !== 'main') return;
  // The page's elements are there, and its script hasn't run.
  document.addEventListener('readystatechange', () => showLoading({ en, nb }[language].loading), {
    once: true,
  });
}

function showLoading(text: string): void {
  document
    .getElementById('root')
    ?.append(element('div', { class: 'boot' }, element('p', {}, text)));
}
