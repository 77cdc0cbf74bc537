import { readdir, readFile, stat } from 'node:fs/promises';
import { homedir, userInfo } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import type { FolderEntry, FolderListing } from '../shownDialogs';

/** Folders first, each part by name; hidden ones are left out. */
export async function listFolder(folder: string): Promise<FolderListing> {
  const path = resolve(folder);
  const found = (await readdir(path, { withFileTypes: true })).filter(
    ({ name }) => !name.startsWith('.'),
  );
  const entries = await Promise.all(
    found.map(async (entry): Promise<FolderEntry> => {
      const at = join(path, entry.name);
      const isFolder = entry.isSymbolicLink() ? await leadsToFolder(at) : entry.isDirectory();
      return { name: entry.name, path: at, isFolder };
    }),
  );
  const { compare } = new Intl.Collator(undefined, { numeric: true });
  entries.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || compare(a.name, b.name));
  const parent = dirname(path);
  return { path, parent: parent === path ? null : parent, entries };
}

/** The user's home and the folders in it that have a purpose, then drives that were plugged in. */
export async function usualFolders(): Promise<FolderEntry[]> {
  const home = homedir();
  const named = await readFile(join(home, '.config/user-dirs.dirs'), 'utf8').catch(() => '');
  const inHome = [
    ...named.matchAll(/^XDG_(?:DOCUMENTS|DOWNLOAD|DESKTOP)_DIR="\$HOME\/(.+)"/gm),
  ].map(([, name]) => name!);
  const usual = inHome.length > 0 ? inHome : ['Documents', 'Downloads', 'Desktop'];
  const user = userInfo().username;
  const drives = await Promise.all(
    [`/media/${user}`, `/run/media/${user}`, '/Volumes'].map((folder) =>
      listFolder(folder).then(
        ({ entries }) => entries.map(({ path }) => path),
        () => [],
      ),
    ),
  );
  const paths = [home, ...usual.map((name) => join(home, name)), ...drives.flat()];
  const areThere = await Promise.all(paths.map(leadsToFolder));
  return paths
    .filter((_, i) => areThere[i])
    .map((path) => ({ name: basename(path), path, isFolder: true }));
}

function leadsToFolder(path: string): Promise<boolean> {
  return stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );
}
