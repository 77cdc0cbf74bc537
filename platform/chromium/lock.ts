import { rmSync, truncateSync } from 'node:fs';
import { createRequire } from 'node:module';
import type Database from 'better-sqlite3';

const held: Database.Database[] = [];

/**
 * True when no other process holds this file. The system gives it free when the process ends, even
 * when it was killed: so it is a lock of the database engine, which works the same on every system.
 */
export function lockFile(path: string): boolean {
  try {
    return tryToLock(path);
  } catch (error) {
    if (!['SQLITE_NOTADB', 'SQLITE_CORRUPT'].includes(codeOf(error))) throw error;
    // The file holds nothing, so whatever stands in it is damage. It stays the same file: another start
    // may be at it too.
    truncateSync(path);
    rmSync(`${path}-journal`, { force: true });
    return tryToLock(path);
  }
}

function tryToLock(path: string): boolean {
  const Sqlite: typeof Database = createRequire(import.meta.url)('better-sqlite3');
  const lock = new Sqlite(path, { timeout: 0 });
  try {
    lock.exec('BEGIN EXCLUSIVE');
    held.push(lock); // collected, it would let go
    return true;
  } catch (error) {
    lock.close();
    if (codeOf(error) === 'SQLITE_BUSY') return false;
    throw error;
  }
}

function codeOf(error: unknown): string {
  return String((error as { code?: string }).code);
}

/** For a program that starts itself again: the new process may come before this one has ended. */
export function releaseLocks(): void {
  for (const lock of held.splice(0)) lock.close();
}
