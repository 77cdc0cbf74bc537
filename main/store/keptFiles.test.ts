import { writeFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { userDataFile } from './foundations';
import { readKept } from './keptFiles';

test('a kept file is parsed again once it has changed', async () => {
  const path = userDataFile('kept.json');
  let parses = 0;
  const parse = (text: string) => {
    parses++;
    return text;
  };
  await writeFile(path, 'one');
  await readKept(path, parse);
  expect([await readKept(path, parse), parses]).toEqual(['one', 1]);
  await writeFile(path, 'three');
  expect([await readKept(path, parse), parses]).toEqual(['three', 2]);
});
