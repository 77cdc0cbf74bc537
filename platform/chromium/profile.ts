import { existsSync, mkdirSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { lockFile } from './lock';

/**
 * The folder where the browser keeps the windows' storage. Development builds that run side by side
 * in one user data folder each get their own, since two browsers can't share one.
 */
export async function claimProfile(
  userData: string,
): Promise<{ profile: string; isFirst: boolean }> {
  for (let number = 1; ; number++) {
    const folder = join(userData, number === 1 ? 'browser' : `browser-${number}`);
    mkdirSync(folder, { recursive: true });
    if (!lockFile(join(folder, 'orbelo.lock'))) continue;
    // After a killed main process its browser needs a moment to end.
    for (let tries = 0; tries < 100 && isInUse(folder); tries++) await delay(50);
    writePreferences(join(folder, 'Default'));
    return { profile: folder, isFirst: number === 1 };
  }
}

/**
 * Else the browser offers to keep keys that the user types in and to translate the page, remembers
 * texts, and tells its maker of the fields.
 */
function writePreferences(folder: string): void {
  const path = join(folder, 'Preferences');
  if (existsSync(path)) return;
  mkdirSync(folder, { recursive: true });
  const preferences = {
    credentials_enable_service: false,
    translate: { enabled: false },
    autofill: { profile_enabled: false, credit_card_enabled: false },
  };
  writeFileSync(path, JSON.stringify(preferences));
}

/**
 * The browser marks its folder with a link that names its process: "<host>-<pid>". One of another
 * host name it believes for ever, though it is only this computer's former name: we hold the lock.
 */
function isInUse(folder: string): boolean {
  const mark = join(folder, 'SingletonLock');
  try {
    const [, host, pid] = /^(.*)-(\d+)$/.exec(readlinkSync(mark)) ?? [];
    if (host === hostname()) return process.kill(Number(pid), 0);
    rmSync(mark);
    return false;
  } catch {
    return false;
  }
}
