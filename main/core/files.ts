import { access, copyFile, open, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { resolve } from 'node:path';

// What the user has changed is kept. Changes of one file come one after the other; each replaces the
// file whole, or not at all; and the program ends only when the last one is on the disk.

/** A large text may come in pieces. */
type Content = string | Uint8Array | string[];

// ---- One after the other

/** The last task of each path. */
const turns = new Map<string, Promise<unknown>>();

/**
 * Runs the task after every earlier one for the same path has settled. Every writer of a workspace
 * or session file takes its turn here, or one change would undo another. A task must not call
 * `inTurn` for its own path: it would wait for itself.
 */
export function inTurn<T>(path: string, task: () => T | Promise<T>): Promise<T> {
  const key = resolve(path);
  const result = (turns.get(key) ?? Promise.resolve()).then(task);
  const settled = result.then(ignore, ignore).then(() => {
    if (turns.get(key) === settled) turns.delete(key);
  });
  turns.set(key, settled);
  return result;
}

const waiting = new Map<string, { data: Content; written: Promise<void> }>();

/**
 * For files that are rewritten many times a second: of all that waits for its turn only the newest
 * content is written. Settles when this content is on the disk, or a newer one.
 */
export function coalescedAtomicWrite(path: string, data: Content): Promise<void> {
  const before = waiting.get(path);
  if (before) {
    before.data = data;
    return before.written;
  }
  const written = inTurn(path, () => {
    const { data } = waiting.get(path)!;
    waiting.delete(path);
    return atomicWriteFile(path, data);
  });
  // Callers that only drop off a checkpoint don't listen; a full disk must not end the program.
  written.catch(ignore);
  waiting.set(path, { data, written });
  return written;
}

/** Awaited before a direct write, so that no waiting content lands on top of it. Never rejects. */
export function flushCoalescedWrites(path: string): Promise<void> {
  return inTurn(path, ignore);
}

// ---- Whole, or not at all

/**
 * A reader sees the old content or the new, never half of it. The folder has to exist. Unflushed, a
 * file can be empty after a power cut: that is for pictures by the thousand and what can be made again.
 */
export async function atomicWriteFile(
  path: string,
  data: Content,
  { flush = true } = {},
): Promise<void> {
  const temporaryPath = `${path}.${process.pid}.${temporaryFiles++}.tmp`;
  const write = writeFile(temporaryPath, data, { flush: flush && !flushedLast }).then(() =>
    rename(temporaryPath, path),
  );
  writing.add(write);
  try {
    await write;
    if (flush) flushedLast?.add(path);
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(ignore);
    throw error;
  } finally {
    writing.delete(write);
  }
}

/** For large files, which are written beside their place first, under another name. */
export async function moveIntoPlace(temporaryPath: string, path: string): Promise<void> {
  await flushToDisk(temporaryPath);
  await rename(temporaryPath, path);
}

async function flushToDisk(path: string): Promise<void> {
  const file = await open(path, 'r+');
  await file.sync().finally(() => file.close());
}

const writing = new Set<Promise<void>>();
let temporaryFiles = 0;

// ---- To the last one

/** While everybody waits for the last changes, a file goes to the disk once, and not with each of them. */
let flushedLast: Set<string> | null = null;

/** Settles when no change waits or is being written any more. */
export async function allWritten(): Promise<void> {
  const paths = new Set<string>();
  flushedLast = paths;
  while (turns.size + writing.size > 0) await Promise.allSettled([...turns.values(), ...writing]);
  flushedLast = null;
  await Promise.allSettled([...paths].map(flushToDisk));
}

// ---- What may be missing or damaged

/** Null when there is no such file. */
export async function readText(path: string): Promise<string | null> {
  try {
    return await readFile(path, 'utf8');
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

/**
 * Keeps what a file holds before a change replaces content that could not be used: a damaged file,
 * or one of a newer version. A missing file is nothing to keep.
 */
export async function copyAside(path: string): Promise<void> {
  try {
    await copyFile(path, `${path}.invalid-${Date.now().toString(36)}`);
  } catch (error) {
    if (!isMissing(error)) throw error;
  }
}

/** Fails when that can't be found out: what can't be looked at may well be there. */
export async function exists(path: string): Promise<boolean> {
  try {
    await access(path);
    return true;
  } catch (error) {
    if (isMissing(error)) return false;
    throw error;
  }
}

/** True for the file system's "no such file or folder". */
export function isMissing(error: unknown): boolean {
  return (error as NodeJS.ErrnoException | null)?.code === 'ENOENT';
}

function ignore(): void {}
