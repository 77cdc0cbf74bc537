import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { removeFoldersOfKilledStarts, temporaryFolder } from './temporaryFolder';

test('only the folders of starts that have ended are removed', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'orbelo-temporary-'));
  vi.stubEnv('TMPDIR', folder);
  const killed = spawn('true');
  await once(killed, 'exit');
  const kept = [basename(temporaryFolder()), 'orbelo-notes', `other-${killed.pid}-abcdef`];
  const left = `orbelo-${killed.pid}-abcdef`;
  for (const name of [...kept.slice(1), left])
    await mkdir(join(folder, name, 'lesson'), { recursive: true });
  await removeFoldersOfKilledStarts();
  expect((await readdir(folder)).sort()).toEqual(kept.sort());
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true });
});
