import { afterEach, expect, test, vi } from 'vitest';
import {
  formatBytes,
  formatClock,
  formatDateTime,
  formatDuration,
  formatElapsed,
  formatHoursAgo,
  formatMediaBytes,
  formatMoment,
  formatPosition,
  formatRelative,
  formatRoomBytes,
  formatSec,
  parsePosition,
} from './format';

const MINUTE = 60;
const HOUR = 60 * MINUTE;
const KB = 1024;
const MB = 1024 * KB;
const GB = 1024 * MB;

afterEach(() => vi.useRealTimers());

test.each([
  [formatRelative, -MINUTE, 'just now'],
  [formatRelative, 89, '1m ago'],
  [formatRelative, 90, '2m ago'],
  [formatRelative, 59.6 * MINUTE, '1h ago'],
  [formatRelative, 23.6 * HOUR, '1d ago'],
  [formatHoursAgo, 0.4 * HOUR, 'just now'],
  [formatHoursAgo, 0.5 * HOUR, '1h ago'],
  [formatHoursAgo, 23.7 * HOUR, '1d ago'],
])('%o writes %d seconds ago as "%s"', (format, seconds, text) => {
  vi.useFakeTimers({ now: Date.parse('2025-06-02T09:30:00Z') });
  expect(format(new Date(Date.now() - seconds * 1000).toISOString())).toBe(text);
});

test.each([
  [formatBytes, 1023, '1023 B'],
  [formatBytes, 1.5 * KB, '2 KB'],
  [formatBytes, 5 * MB, '5.0 MB'],
  [formatBytes, 15 * MB, '15 MB'],
  [formatMediaBytes, 1023, '1023 B'],
  [formatMediaBytes, KB, '1.0 KB'],
  [formatMediaBytes, 5 * GB, '5120.0 MB'],
  [formatRoomBytes, 1, '1 KB'],
  [formatRoomBytes, 2.4 * MB, '2 MB'],
  [formatRoomBytes, 5 * GB, '5 GB'],
  [formatRoomBytes, 1.5 * GB, '1.5 GB'],
])('%o writes %d bytes as "%s"', (format, bytes, text) => expect(format(bytes)).toBe(text));

test.each([
  [formatSec, 4503, '75:03'],
  [formatElapsed, 3725, '62:05'],
  [formatMoment, 59.99, '0:59'],
  [formatMoment, 3725.9, '1:02:05'],
  [formatClock, 59.9, '00:59'],
  [formatClock, 3600, '1:00:00'],
  [formatClock, -5, '00:00'],
  [formatPosition, 59.5, '01:00'],
  [formatPosition, 3725, '1:02:05'],
  [formatDuration, 4, '4s'],
  [formatDuration, 65, '1m 05s'],
  [formatDuration, 3725, '1h 02m'],
])('%o writes %f seconds as "%s"', (format, seconds, text) => expect(format(seconds)).toBe(text));

test.each([
  ['90', 90],
  [' 1:30 ', 90],
  ['1:00:00', 3600],
  ['1::0', null],
  ['', null],
  ['-5', null],
  ['1:2:3:4', null],
])('the position "%s" is %s', (text, sec) => expect(parsePosition(text)).toBe(sec));

test('a date that cannot be read is a dash', () => expect(formatDateTime('soon')).toBe('—'));
