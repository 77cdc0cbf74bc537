import { expect, test } from 'vitest';
import { looksDefaultTitle } from './defaultTitle';

test.each([
  ['', true],
  ['  2 June 2025, 09:30 Session ', true],
  ['2. juni 2025, 09:30 økt', true],
  ['Treningsøkt', false],
  ['Recording 12', true],
  ['Recordings 12', false],
  ['new recording', true],
  ['Untitled meeting', true],
  ['Intersession', false],
  ['Board session.', false],
  ['Weekly sync', false],
])('"%s" looks like a default title: %s', (title, expected) => {
  expect(looksDefaultTitle(title)).toBe(expected);
});
