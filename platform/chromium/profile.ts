import { mkdirSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { lockFile } from './lock';

/**
 * The folder where the browser keeps the windows' storage. Development builds that run side by side
 * in one user data folder each get their own, since two browsers can't share one.
 */
export async function claimProfile(userData: string): Promise<string> {
  for (let number = 1; ; number++) {
    const folder = join(userData, number === 1 ? 'browser' : `browser-${number}`);
    mkdirSync(folder, { recursive: true });
    if (!lockFile(join(folder, 'orbelo.lock'))) continue;
    // After a killed main process its browser needs a moment to end.
    for (let tries = 0; tries < 100 && isInUse(folder); tries++) await delay(50);
    return folder;
  }
}

/** The browser marks its folder with a link that names its process: "<host>-<pid>". */
function isInUse(folder: string): boolean {
  try {
    const pid = Number(readlinkSync(join(folder, 'SingletonLock')).split('-').at(-1));
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}
