import { expect, test } from 'vitest';
import { isDarkColor, wrapLines } from './generatedCover';

test.each([
  ['#fff', false],
  ['808080', false],
  ['#7f7f7f', true],
  ['#0f172a', true],
  ['red', true],
])('%s is dark: %s', (color, isDark) => expect(isDarkColor(color)).toBe(isDark));

test('words are wrapped, and never broken', () => {
  const fits = (line: string) => line.length <= 8;
  expect(wrapLines(' one two  three-and-more four ', fits)).toEqual([
    'one two',
    'three-and-more',
    'four',
  ]);
  expect(wrapLines(' ', fits)).toEqual(['']);
});
