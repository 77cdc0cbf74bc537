import { expect, test } from 'vitest';
import { customThemeCss, DEFAULT_CUSTOM_THEME, readCustomTheme, readThemePalette } from './theme';

test('a stored colour that is none takes its own default and spares the others', () => {
  const stored = JSON.stringify({ primary: '#112233', summary: '#abc', task: 5 });
  expect(readCustomTheme(stored)).toEqual({ ...DEFAULT_CUSTOM_THEME, primary: '#112233' });
  expect(readCustomTheme('{"primary":')).toEqual(DEFAULT_CUSTOM_THEME);
  expect(readThemePalette('Cyan')).toBe('neon');
});

test('the ramp of a chosen colour runs from white to black through the colour itself', () => {
  const css = customThemeCss(DEFAULT_CUSTOM_THEME);
  expect(css).toContain('--palette-primary-50: color-mix(in srgb, #d946ef 10%, white);');
  expect(css).toContain('--palette-primary-500: #d946ef;');
  expect(css).toContain('--palette-primary-950: color-mix(in srgb, #d946ef 30%, black);');
  expect(css).toContain('--palette-accent1-500: rgb(245 158 11);');
});
