import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { type HandOver, leaveHandOver, takeHandOvers, wasLeftSince } from './handOver';
import { lockFile, releaseLocks } from './lock';

const userData = process.env.ORBELO_USER_DATA!;

test('only the first start gets the lock', () => {
  const path = join(userData, 'instance.lock');
  expect([lockFile(path), lockFile(path)]).toEqual([true, false]);
  releaseLocks();
  expect(lockFile(path)).toBe(true);
});

test('what second starts leave is taken once, also from before anyone listened', async () => {
  const folder = join(userData, 'hand-over');
  const taken: HandOver[] = [];
  leaveHandOver(folder, { args: ['early.brivana'], workingFolder: '/a' });
  const stop = takeHandOvers(folder, (handOver) => taken.push(handOver));
  leaveHandOver(folder, { args: ['late.brivana'], workingFolder: '/b' });
  await vi.waitFor(() => expect(taken).toHaveLength(2));
  stop();
  expect(taken).toEqual([
    { args: ['early.brivana'], workingFolder: '/a' },
    { args: ['late.brivana'], workingFolder: '/b' },
  ]);

  const stoppedAt = Date.now();
  expect(wasLeftSince(folder, stoppedAt)).toBe(false);
  leaveHandOver(folder, { args: [], workingFolder: '/' });
  expect(wasLeftSince(folder, stoppedAt)).toBe(true);
});
