import { expect, test } from 'vitest';
import i18n from '../data/i18n';
import { formatBytes, formatDuration, formatMmSs, formatRelative, parseMmSs } from './formats';

const HOUR_MS = 3_600_000;
const hoursAgo = (hours: number) => new Date(Date.now() - hours * HOUR_MS).toISOString();

test.each([
  ['bytes', formatBytes(1023), '1023 B'],
  ['kilobytes', formatBytes(1024), '1.0 KB'],
  ['five gigabytes', formatBytes(5 * 1024 ** 3), '5120.0 MB'],
  ['a duration rounded up', formatDuration(59_500), '1:00'],
  ['a duration over an hour', formatDuration(3_725_000), '62:05'],
  ['no duration', formatDuration(Number.NaN), '—'],
  ['a position', formatMmSs(59.5), '01:00'],
  ['a position after an hour', formatMmSs(3725), '1:02:05'],
  ['half an hour ago', formatRelative(hoursAgo(0.5), i18n.t), '1h ago'],
  ['almost a day ago', formatRelative(hoursAgo(23.7), i18n.t), '1d ago'],
  ['just now', formatRelative(hoursAgo(0.4), i18n.t), 'just now'],
])('%s reads %s', (_, text, expected) => {
  expect(text).toBe(expected);
});

test.each([
  ['90', 90],
  [' 1:30 ', 90],
  ['1:00:00', 3600],
  ['1::0', null],
  ['', null],
  ['-5', null],
  ['1:2:3:4', null],
])('the position "%s" is %s', (text, sec) => {
  expect(parseMmSs(text)).toBe(sec);
});
