import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { setTimeout as delay } from 'node:timers/promises';
import type { SecureStorage } from '../index';

/**
 * Texts are encrypted with a random key that lies in the system's keyring. Without a keyring
 * nothing can be encrypted: a key file beside the data would protect nothing.
 */
export const secureStorage: SecureStorage = {
  isAvailable() {
    if (!key) void readKey();
    return key !== null;
  },
  async unlock() {
    await Promise.race([readKey(), delay(ANSWER_MS, undefined, { ref: false })]);
    return key !== null;
  },
  encrypt(text) {
    const iv = randomBytes(IV_BYTES);
    const cipher = createCipheriv('aes-256-gcm', keyOrThrow(), iv);
    const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return Buffer.concat([FORMAT, iv, cipher.getAuthTag(), encrypted]);
  },
  decrypt(bytes) {
    if (bytes.length < TEXT_AT || bytes[0] !== FORMAT[0])
      throw new Error('this was not encrypted by the secure storage');
    const decipher = createDecipheriv('aes-256-gcm', keyOrThrow(), bytes.subarray(1, TAG_AT));
    decipher.setAuthTag(bytes.subarray(TAG_AT, TEXT_AT));
    const text = Buffer.concat([decipher.update(bytes.subarray(TEXT_AT)), decipher.final()]);
    return text.toString('utf8');
  },
};

/**
 * To be awaited before the first use. A locked keyring asks the user for its password meanwhile;
 * the program doesn't wait for the answer, and finds the storage available once it has come.
 */
export async function prepareSecureStorage(): Promise<void> {
  await Promise.race([readKey(), delay(2000, undefined, { ref: false })]);
}

const FORMAT = Buffer.from([1]);
const IV_BYTES = 12;
const TAG_AT = 1 + IV_BYTES;
const TEXT_AT = TAG_AT + 16;
const KEY_BYTES = 32;
/** As long as a user may take to type the keyring's password. */
const ANSWER_MS = 60_000;
/** A user who has declined isn't asked again at once. */
const ASK_AGAIN_MS = 10_000;

let key: Buffer | null = null;
let reading: Promise<void> | null = null;

function keyOrThrow(): Buffer {
  if (key) return key;
  void readKey(); // for the next time: the user may open the keyring now
  throw new Error('no secure storage on this computer');
}

function readKey(): Promise<void> {
  reading ??= readOrCreateKey().then(
    (found) => {
      key = found;
    },
    () => {
      setTimeout(() => {
        reading = null;
      }, ASK_AGAIN_MS).unref();
    },
  );
  return reading;
}

async function readOrCreateKey(): Promise<Buffer> {
  const { AsyncEntry } = await import('@napi-rs/keyring');
  // The kernel's own keyring, which the package would fall back to, forgets everything at a restart.
  const entry = new AsyncEntry('Orbelo', 'secure storage', { linux: { store: 'secret-service' } });
  if (!(await entry.getSecret())) await entry.setSecret(randomBytes(KEY_BYTES));
  const stored = Buffer.from((await entry.getSecret()) ?? []);
  if (stored.length !== KEY_BYTES) throw new Error('the keyring holds no usable key');
  return stored;
}
