import { afterEach, expect, test } from 'vitest';
import { windowRole } from '../../shared/windowRole';
import { freezeClock } from './visualTest';

test.each([
  ['?hud=1&capture=1', 'capture'],
  ['?vrt=1&overlay=1&displayId=2', 'overlay'],
  ['?hud=true', 'main'],
  ['?hud=', 'main'],
  ['?%', 'main'],
])('%s is the %s window', (query, role) => {
  expect(windowRole(query)).toBe(role);
});

const RealDate = Date;
afterEach(() => {
  globalThis.Date = RealDate;
});

test('a frozen clock still makes ordinary dates', () => {
  freezeClock();
  const now = new Date();
  expect(now).toBeInstanceOf(RealDate);
  expect([now.toISOString(), Date.now()]).toEqual(['2025-06-02T09:30:00.000Z', now.getTime()]);
  expect(new Date('2020-02-03T04:05:06Z').getUTCFullYear()).toBe(2020);
  expect(Date.UTC(2020, 0)).toBe(RealDate.UTC(2020, 0));
});
