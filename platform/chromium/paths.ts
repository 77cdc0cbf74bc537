import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** The folder that holds package.json, whether this runs as built or from its sources. */
export const appFolder = findAppFolder(dirname(fileURLToPath(import.meta.url)));

/** Packaging puts this mark beside package.json; it can't be set from outside. */
export const isPackaged = existsSync(join(appFolder, 'packaged'));

function findAppFolder(folder: string): string {
  if (existsSync(join(folder, 'package.json'))) return folder;
  const parent = dirname(folder);
  if (parent === folder) throw new Error('package.json is missing beside the program');
  return findAppFolder(parent);
}

/** Developers and tests drive the program through these; a packaged build never looks at them. */
export function developerSetting(
  name: 'ORBELO_USER_DATA' | 'ORBELO_HEADLESS' | 'ORBELO_DEBUG_PORT' | 'ORBELO_BROWSER_ARGS',
): string | undefined {
  return isPackaged ? undefined : process.env[name] || undefined;
}

export function userDataFolder(appName: string): string {
  return developerSetting('ORBELO_USER_DATA') ?? join(applicationData(), appName);
}

function applicationData(): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support');
  if (process.platform === 'win32')
    return process.env.APPDATA ?? join(homedir(), 'AppData/Roaming');
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
}
