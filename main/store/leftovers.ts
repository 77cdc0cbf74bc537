import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { breathe } from '../core/sharedWork';
import { userDataFile } from './foundations';

/** The browser's own, and the media of a session: thousands of files, each written only once. */
const LEFT_ALONE = /^(browser.*|mic|system|screenshots)$/;

/** Removes the files and folders that a killed program was making beside their places. Never fails. */
export async function removeTemporaryFiles(folder = userDataFile()): Promise<void> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  for (const entry of entries) {
    await breathe();
    const path = join(folder, entry.name);
    if (entry.isDirectory() && LEFT_ALONE.test(entry.name)) continue;
    if (!entry.name.endsWith('.tmp')) {
      if (entry.isDirectory()) await removeTemporaryFiles(path);
    } else if (await isOfEarlierStart(path)) {
      await rm(path, { recursive: true, force: true }).catch(() => {});
    }
  }
}

async function isOfEarlierStart(path: string): Promise<boolean> {
  const found = await stat(path).catch(() => null);
  return found !== null && found.mtimeMs < performance.timeOrigin;
}
