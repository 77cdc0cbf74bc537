import { beforeEach, expect, test, vi } from 'vitest';

const keyring = vi.hoisted(() => ({ secret: null as number[] | null, works: true }));
vi.mock('@napi-rs/keyring', () => ({
  AsyncEntry: class {
    async getSecret() {
      if (!keyring.works) throw new Error('no keyring service answers');
      return keyring.secret;
    }
    async setSecret(secret: Uint8Array) {
      keyring.secret = [...secret];
    }
  },
}));

/** The module as a newly started program has it. */
async function start() {
  vi.resetModules();
  const { prepareSecureStorage, secureStorage } = await import('./secureStorage');
  await prepareSecureStorage();
  return secureStorage;
}

beforeEach(() => Object.assign(keyring, { secret: null, works: true }));

test('what was encrypted is read after a restart, and not once it was changed', async () => {
  const bytes = (await start()).encrypt('nøkkel');
  expect(bytes.includes('nøkkel')).toBe(false);
  const storage = await start();
  expect(storage.decrypt(bytes)).toBe('nøkkel');
  bytes[bytes.length - 1]! ^= 1;
  expect(() => storage.decrypt(bytes)).toThrow();
});

test('without a keyring it says so, refuses, and leaves an existing key alone', async () => {
  const bytes = (await start()).encrypt('secret');
  keyring.works = false;
  const storage = await start();
  expect(storage.isAvailable()).toBe(false);
  expect(() => storage.encrypt('secret')).toThrow('no secure storage');
  keyring.works = true;
  expect((await start()).decrypt(bytes)).toBe('secret');
});
