import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { z } from 'zod';
import {
  changeJson,
  cut,
  emptyWhenMissing,
  mustExist,
  nextId,
  sessionDir,
  userDataFile,
} from './foundations';

const Words = z.object({ words: z.array(z.string()) });
const folder = () => userDataFile('foundations');
const add = (word: string) => (file: z.infer<typeof Words>) => ({ words: [...file.words, word] });

beforeAll(() => mkdir(folder(), { recursive: true }));

test.each(['a/b', '..', '', 'a'.repeat(65), 'a\n'])('the session id %j is refused', (id) => {
  expect(() => sessionDir(id)).toThrow('invalid sessionId');
});

test('changes made at the same moment all take effect, and a failed one stops nobody', async () => {
  const path = join(folder(), 'words.json');
  const all = Array.from({ length: 20 }, (_, index) => `w${index}`);
  const failing = changeJson(
    path,
    Words,
    emptyWhenMissing(() => ({ words: [] })),
    () => {
      throw new Error('no');
    },
  );
  const changes = all.map((word) => changeJson(path, Words, () => ({ words: [] }), add(word)));
  await expect(failing).rejects.toThrow('no');
  await Promise.all(changes);
  expect(JSON.parse(await readFile(path, 'utf8')).words).toEqual(all);
});

test('a change over a damaged file keeps the old content in a copy', async () => {
  const path = join(folder(), 'damaged.json');
  await writeFile(path, '{"words": ["precious"');
  await changeJson(
    path,
    Words,
    () => ({ words: [] }),
    () => undefined,
  );
  expect(await readFile(path, 'utf8')).toContain('precious');

  await changeJson(path, Words, () => ({ words: [] }), add('new'));
  const copy = (await readdir(folder())).find((name) => name.startsWith('damaged.json.invalid-'))!;
  expect(await readFile(join(folder(), copy), 'utf8')).toContain('precious');
  expect(JSON.parse(await readFile(path, 'utf8'))).toEqual({ words: ['new'] });
});

test('an invalid value is refused with the words of its kind of file, and the file stays', async () => {
  const own = join(folder(), 'own.json');
  await writeFile(own, '{"words": []}');
  const bad = () => ({ words: [1] }) as never;
  await expect(changeJson(own, Words, mustExist, bad)).rejects.toThrow(/^own\.json: .*string/);
  expect(await readFile(own, 'utf8')).toBe('{"words": []}');

  const tasks = join(folder(), 'tasks.json');
  await expect(changeJson(tasks, Words, () => ({ words: [] }), bad)).rejects.toThrow(
    'tasks.json: refusing to write invalid value — 1 issue(s)',
  );
  await expect(changeJson(tasks, Words, mustExist, bad)).rejects.toMatchObject({ code: 'ENOENT' });
  await writeFile(tasks, '{');
  await expect(
    changeJson(
      tasks,
      Words,
      emptyWhenMissing(() => ({ words: [] })),
      add('x'),
    ),
  ).rejects.toThrow('tasks.json: invalid JSON — ');
});

test('ids count on from the largest number, and texts are cut between characters', () => {
  expect(nextId('t', [])).toBe('t0');
  expect(nextId('t', ['t0', 't3', 'x9', 't1x'])).toBe('t4');
  expect(nextId('p', ['pr7', 'p1'])).toBe('p2');
  expect(cut('ab😀', 3)).toBe('ab');
  expect(cut('ab😀', 4)).toBe('ab😀');
});
