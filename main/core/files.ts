import { copyFile, rename, rm, writeFile } from 'node:fs/promises';

type Content = string | Uint8Array;

/** A reader sees the old content or the new, never half of it. The folder has to exist. */
export async function atomicWriteFile(
  path: string,
  data: Content,
  encoding: BufferEncoding = 'utf8',
): Promise<void> {
  const write = writeAndRename(path, data, encoding);
  writing.add(write);
  try {
    await write;
  } finally {
    writing.delete(write);
  }
}

const writing = new Set<Promise<void>>();

/** Settles when no file is being written any more: the program ends only then, so no change is lost. */
export async function allWritten(): Promise<void> {
  while (writing.size + runs.size > 0)
    await Promise.allSettled([...writing, ...[...runs.values()].map((run) => run.done)]);
}

async function writeAndRename(path: string, data: Content, encoding: BufferEncoding) {
  const temporaryPath = `${path}.${process.pid}.${temporaryFiles++}.tmp`;
  try {
    // On the disk before the old content goes: after a power cut the file could be empty.
    await writeFile(temporaryPath, data, { encoding, flush: true });
    await rename(temporaryPath, path);
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(() => {});
    throw error;
  }
}

let temporaryFiles = 0;

/**
 * For files rewritten many times a second: while one write runs, only the newest content waits.
 * Settles when the path is idle again, with this content or a newer one on disk.
 */
export function coalescedAtomicWrite(path: string, data: Content): Promise<void> {
  const current = runs.get(path);
  if (current) {
    current.waiting = data;
    return current.done;
  }
  const run: Run = { waiting: data, done: Promise.resolve() };
  runs.set(path, run);
  run.done = writeWaiting(path, run);
  // Callers that only drop off a checkpoint don't listen; a full disk must not end the program.
  run.done.catch(() => {});
  return run.done;
}

/** Awaited before a direct write, so that no waiting content lands on top of it. Never rejects. */
export async function flushCoalescedWrites(path: string): Promise<void> {
  await runs.get(path)?.done.catch(() => {});
}

interface Run {
  waiting: Content | undefined;
  done: Promise<void>;
}

const runs = new Map<string, Run>();

/** Content that waited behind a failed write is newer, so it still gets its try, and decides the outcome. */
async function writeWaiting(path: string, run: Run): Promise<void> {
  let failure: { error: unknown } | null = null;
  while (run.waiting !== undefined) {
    const data = run.waiting;
    run.waiting = undefined;
    failure = await atomicWriteFile(path, data).then(
      () => null,
      (error) => ({ error }),
    );
  }
  runs.delete(path);
  if (failure) throw failure.error;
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

/** True for the file system's "no such file or folder". */
export function isMissing(error: unknown): boolean {
  return (error as NodeJS.ErrnoException | null)?.code === 'ENOENT';
}
