import { chmod, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { system } from './system';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orbelo-system-'));
  vi.stubEnv('XDG_DATA_HOME', join(folder, 'data'));
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true });
});

test.runIf(process.platform === 'linux')(
  'an address reaches the system as one argument',
  async () => {
    const browser = join(folder, 'browser');
    await writeFile(browser, `#!/bin/sh\nprintf '%s|' "$@" > ${folder}/opened\n`);
    await chmod(browser, 0o755);
    vi.stubEnv('BROWSER', browser);
    vi.stubEnv('XDG_CURRENT_DESKTOP', '');
    await system.openAddress("https://example.org/?a=1&b='$(touch x)';--c");
    const opened = await vi.waitFor(() => readFile(join(folder, 'opened'), 'utf8'));
    expect(opened).toBe('https://example.org/?a=1&b=%27$(touch%20x)%27;--c|');
  },
);

test.each(['file:///etc/passwd', 'javascript:alert(1)', 'smb://host/share', '--help', ''])(
  'the address "%s" is refused',
  async (url) => {
    await expect(system.openAddress(url)).rejects.toThrow('only web and mail addresses');
  },
);

test('moves exactly the named folder to the trash, and says when it is missing', async () => {
  for (const name of ['talk [ab]', 'talk a']) await mkdir(join(folder, name));
  await system.moveToTrash(join(folder, 'talk [ab]'));
  expect(await readdir(folder)).not.toContain('talk [ab]');
  expect(await readdir(folder)).toContain('talk a');
  await expect(system.moveToTrash(join(folder, 'talk [ab]'))).rejects.toThrow('ENOENT');
});
