import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { lockFile, releaseLocks } from './lock';
import { becomeOnlyInstance, type HandOver, takeHandOvers } from './onlyInstance';

const userData = process.env.ORBELO_USER_DATA!;
const start = (...args: string[]) => becomeOnlyInstance(userData, { args, workingFolder: '/a' });

test('a damaged lock file is as good as an empty one, and only the first start gets it', () => {
  const path = join(userData, 'damaged.lock');
  writeFileSync(path, 'x'.repeat(5000));
  expect([lockFile(path), lockFile(path)]).toEqual([true, false]);
});

test('a further start hands over to the one that runs, or takes the place of one that ends', async () => {
  expect(await start()).toBe(true);
  const early = start('early.brivana');
  const taken: HandOver[] = [];
  let isStaying = true;
  const stop = takeHandOvers(
    userData,
    async () => isStaying,
    (handOver) => taken.push(handOver),
  );
  expect(await Promise.all([early, start('late.brivana')])).toEqual([false, false]);
  expect(taken.map(({ args }) => args[0]).sort()).toEqual(['early.brivana', 'late.brivana']);

  isStaying = false; // its last window has just been closed
  const next = start('kept.brivana');
  await vi.waitFor(() => expect(readdirSync(join(userData, 'hand-over'))).toHaveLength(1));
  stop();
  releaseLocks();
  expect(await next).toBe(true);
  expect(taken).toHaveLength(2);
  expect(readdirSync(join(userData, 'hand-over'))).toEqual([]);
});
