import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { platform } from '../../platform';
import { accountToken } from './accountToken';

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test('the token is absent, taken from the secure storage, or set for development', async () => {
  expect(await accountToken()).toBeUndefined();

  // Stands for a keyring, which a build machine may not have.
  const decrypt = vi.spyOn(platform.secureStorage, 'decrypt');
  decrypt.mockImplementation((bytes) => bytes.toString('utf8').replace('locked:', ''));
  await writeFile(join(platform.app.userDataPath(), 'account-token'), 'locked:token-1');
  expect(await accountToken()).toBe('token-1');

  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  decrypt.mockImplementation(() => {
    throw new Error('the keyring is locked');
  });
  expect(await accountToken()).toBeUndefined();
  expect(warned).toHaveBeenCalledOnce();

  vi.stubEnv('ORBELO_ACCOUNT_TOKEN', 'token-2');
  expect(await accountToken()).toBe('token-2');
});
