import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { appFolder } from './paths';

export const PAGE_FOLDER = join(appFolder, 'dist/renderer');
export const BRIDGE_FOLDER = join(appFolder, 'dist/bridge');

const kept = new Map<string, Buffer>();

/** What the windows are built of. */
export async function readPageFile(path: string): Promise<Buffer> {
  return kept.get(path) ?? readFile(path);
}

/** The script that stands before the page in every window. */
export async function bridgeScript(): Promise<string> {
  return String(await readPageFile(join(BRIDGE_FOLDER, 'bridge.js')));
}

/**
 * When a newer version takes its place on the disk, the running program can still open its windows and
 * all that is in them.
 */
export async function keepPageFiles(): Promise<void> {
  for (const folder of [PAGE_FOLDER, BRIDGE_FOLDER]) {
    for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
      const path = join(entry.parentPath, entry.name);
      if (entry.isFile()) kept.set(path, await readFile(path));
    }
  }
}
