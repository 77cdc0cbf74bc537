import { mkdir, readdir, utimes, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { userDataFile } from './foundations';
import { removeTemporaryFiles } from './leftovers';

test('what an earlier start had half written goes, and nothing else does', async () => {
  const longAgo = new Date('2026-01-01');
  const put = async (name: string, time = longAgo) => {
    await mkdir(dirname(userDataFile(name)), { recursive: true });
    await writeFile(userDataFile(name), 'x');
    await utimes(userDataFile(name), time, time);
  };
  await put('people.json.12.0.tmp');
  await put('sessions/a/.cache/mic.wav.tmp');
  await put('sessions/a/notes.md');
  await put('sessions/a/notes.md.12.1.tmp', new Date());
  await put('ollama-cuda/v1.tmp/bin/ollama.exe');
  await utimes(userDataFile('ollama-cuda/v1.tmp'), longAgo, longAgo);
  await put('browser/Default/state.tmp');
  await removeTemporaryFiles();
  const left = await readdir(userDataFile(), { recursive: true, withFileTypes: true });
  const files = left.filter((entry) => entry.isFile());
  expect(files.map(({ parentPath, name }) => join(parentPath, name)).sort()).toEqual(
    ['browser/Default/state.tmp', 'sessions/a/notes.md', 'sessions/a/notes.md.12.1.tmp'].map(
      (name) => userDataFile(name),
    ),
  );
});
