import { expect, test, vi } from 'vitest';
import { readBottomFrac, readSidebarWidth } from './sidebarLayout';

test.each([
  [null, 320, 0.4],
  ['letters', 320, 0.4],
  ['100', 260, 0.4],
  ['300.6', 301, 0.4],
  ['1000', 520, 0.4],
  ['0.85', 260, 0.85],
  ['0.9', 260, 0.4],
])('a stored %s is a width of %d and a share of %d', (stored, width, share) => {
  vi.stubGlobal('localStorage', { getItem: () => stored });
  expect(readSidebarWidth()).toBe(width);
  expect(readBottomFrac()).toBe(share);
});
