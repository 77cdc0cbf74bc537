import { expect, test } from 'vitest';
import { joinNext } from './sharedWork';

test('a burst of calls costs two runs, each begun after its calls', async () => {
  let runs = 0;
  const run = async () => {
    const number = ++runs;
    await new Promise((resolve) => setTimeout(resolve, 5));
    return number;
  };
  expect(await Promise.all([1, 2, 3].map(() => joinNext('burst', run)))).toEqual([1, 2, 2]);
  expect(await joinNext('burst', run)).toBe(3);
});
