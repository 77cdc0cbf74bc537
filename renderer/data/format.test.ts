import { afterEach, expect, test, vi } from 'vitest';
import { formatBytes, formatMoment, formatRelative, formatSec } from './format';

afterEach(() => vi.useRealTimers());

test.each([
  [-60, 'just now'],
  [89, '1m ago'],
  [90, '2m ago'],
  [59.6 * 60, '1h ago'],
  [23.6 * 3600, '1d ago'],
])('%d seconds ago is "%s"', (seconds, text) => {
  vi.useFakeTimers({ now: Date.parse('2025-06-02T09:30:00Z') });
  expect(formatRelative(new Date(Date.now() - seconds * 1000).toISOString())).toBe(text);
});

test.each([
  [1023, '1023 B'],
  [1536, '2 KB'],
  [5 * 1024 ** 2, '5.0 MB'],
  [15 * 1024 ** 2, '15 MB'],
])('%d bytes are %s', (bytes, text) => expect(formatBytes(bytes)).toBe(text));

test.each([
  [59.99, '0:59'],
  [3725.9, '1:02:05'],
])('the moment at %f s is "%s"', (seconds, text) => expect(formatMoment(seconds)).toBe(text));

test('minutes run on past the hour', () => expect(formatSec(4503)).toBe('75:03'));
