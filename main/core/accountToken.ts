import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { platform } from '../../platform';
import { isMissing } from './files';

/**
 * Names the user to the cloud services. Without an account there is none, and they all answer as
 * signed out. It lies in the user data folder, encrypted by the system's secure storage.
 */
export async function accountToken(): Promise<string | undefined> {
  // For development and tests.
  if (process.env.ORBELO_ACCOUNT_TOKEN) return process.env.ORBELO_ACCOUNT_TOKEN;
  try {
    const encrypted = await readFile(join(platform.app.userDataPath(), 'account-token'));
    return platform.secureStorage.decrypt(encrypted) || undefined;
  } catch (error) {
    // Such as a locked keyring: signed out for now.
    if (!isMissing(error)) console.warn(`[account] the stored token can't be read: ${error}`);
    return undefined;
  }
}

/** Tells accounts apart in files, which must not hold the token. */
export function fingerprintOf(token: string): string {
  return createHash('sha256').update(token).digest('base64url').slice(0, 16);
}
