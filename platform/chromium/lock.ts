import { createRequire } from 'node:module';
import type Database from 'better-sqlite3';

const held: Database.Database[] = [];

/**
 * True when no other process holds this file. The system gives it free when the process ends, even
 * when it was killed: so it is a lock of the database engine, which works the same on every system.
 */
export function lockFile(path: string): boolean {
  const Sqlite: typeof Database = createRequire(import.meta.url)('better-sqlite3');
  const lock = new Sqlite(path, { timeout: 0 });
  try {
    lock.exec('BEGIN EXCLUSIVE');
    held.push(lock); // collected, it would let go
    return true;
  } catch (error) {
    lock.close();
    if ((error as { code?: string }).code === 'SQLITE_BUSY') return false;
    throw error;
  }
}

/** For a program that starts itself again: the new process may come before this one has ended. */
export function releaseLocks(): void {
  for (const lock of held.splice(0)) lock.close();
}
