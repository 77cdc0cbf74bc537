import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installPackage } from './installPackage';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orbelo-install-'));
  vi.stubEnv('PATH', folder);
});
afterEach(() => rm(folder, { recursive: true }));

test.each([
  ['echo "Not authorized" >&2; exit 127', 'update-not-allowed: Not authorized'],
  ['echo "cp: error writing: No space left on device" >&2; exit 1', 'ENOSPC: cp: error'],
  ['exit 100', 'update-not-installed: pkexec: 100'],
  [null, 'update-not-installed: spawn pkexec ENOENT'],
])('says why nothing is installed: %s', async (script, reason) => {
  if (script) await writeFile(join(folder, 'pkexec'), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  await expect(installPackage('orbelo.deb', '')).rejects.toThrow(reason);
});
