import { readFileSync, type Stats, statSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { sep } from 'node:path';

// Quick looks at thousands of files, most of which haven't changed.

/** Null when there is nothing at the path, or nothing that can be looked at, such as a link to itself. */
export async function statOf(path: string): Promise<Stats | null> {
  try {
    const direct = () => statSync(path, { throwIfNoEntry: false }) ?? null;
    return await askDisk(direct, () => stat(path));
  } catch {
    return null;
  }
}

const SLOW_MS = 0.5;
let usualMs = 0;

/**
 * What the system has in memory is answered within microseconds, ten times quicker than through the
 * thread pool. A disk that has to turn for it would hold up everything else: as long as the answers are
 * slow, the thread pool asks first. Loops over thousands of paths let others through: see
 * `mapInParallel`.
 */
async function askDisk<T>(direct: () => T, inThreadPool: () => Promise<unknown>): Promise<T> {
  if (usualMs > SLOW_MS) await inThreadPool().catch(() => {});
  const startedMs = performance.now();
  try {
    return direct();
  } finally {
    usualMs += (performance.now() - startedMs - usualMs) / 50;
  }
}

interface Kept {
  mtimeMs: number;
  size: number;
  ino: number;
  value: unknown;
}
const kept = new Map<string, Kept>();
const SMALL_FILE = 64 * 1024;

/**
 * The parsed text of a file, used again while the file stays the same. `parse` belongs to the path:
 * two callers of one path must parse alike. Nobody changes the value, since all share it.
 */
export async function readKept<T>(path: string, parse: (text: string) => T): Promise<T> {
  // Looked at before reading: a file replaced in between is then read again next time.
  const found = await statOf(path);
  const known = kept.get(path);
  if (found && known && isSameFile(known, found)) return known.value as T;
  kept.delete(path);
  const text =
    found && found.size < SMALL_FILE
      ? await askDisk(
          () => readFileSync(path, 'utf8'),
          () => readFile(path),
        )
      : await readFile(path, 'utf8');
  const value = parse(text);
  if (found) kept.set(path, { mtimeMs: found.mtimeMs, size: found.size, ino: found.ino, value });
  return value;
}

/** For a folder that is gone: what was known of its files only takes up memory. */
export function forgetFilesIn(folder: string): void {
  for (const path of kept.keys()) if (path.startsWith(folder + sep)) kept.delete(path);
}

function isSameFile(a: Omit<Kept, 'value'>, b: Omit<Kept, 'value'>): boolean {
  return a.mtimeMs === b.mtimeMs && a.size === b.size && a.ino === b.ino;
}
