import { randomUUID } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  watch,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { lockFile } from './lock';

/**
 * One start of the program works in a user data folder. A further one leaves a file in a folder that
 * the first one watches, and ends when the file has been taken. A program that is ending takes none any
 * more: its lock comes free, and the start that waits goes on by itself.
 */
export interface HandOver {
  args: string[];
  workingFolder: string;
}

/** Quitting takes less, even when everything in it hangs. */
const PATIENCE_MS = 60_000;
const TRY_AGAIN_MS = 50;

/** False when another start has taken the hand-over. Fails when that one does neither that nor end. */
export async function becomeOnlyInstance(userData: string, handOver: HandOver): Promise<boolean> {
  const lock = join(userData, 'instance.lock');
  if (lockFile(lock)) return true;
  const startedAt = Date.now();
  const left = join(handOverFolder(userData), `${startedAt}-${randomUUID()}`);
  try {
    writeFileSync(`${left}.tmp`, JSON.stringify(handOver));
    renameSync(`${left}.tmp`, `${left}.json`);
    while (Date.now() - startedAt < PATIENCE_MS) {
      await delay(TRY_AGAIN_MS);
      if (!existsSync(`${left}.json`)) return false;
      if (lockFile(lock)) return true;
    }
  } finally {
    // Links can hold secrets.
    for (const ending of ['tmp', 'json']) rmSync(`${left}.${ending}`, { force: true });
  }
  throw new Error('another start works in it and does not answer');
}

/**
 * Also takes what was left before. `isStaying` is asked first: from a program that is about to end
 * nobody would get a window. Returns the way to stop.
 */
export function takeHandOvers(
  userData: string,
  isStaying: () => Promise<boolean>,
  take: (handOver: HandOver) => void,
): () => void {
  const folder = handOverFolder(userData);
  let taking = Promise.resolve();
  let hasStopped = false;
  const takeAll = async () => {
    for (const name of readdirSync(folder).sort()) {
      if (!name.endsWith('.json')) continue;
      if (!(await isStaying()) || hasStopped) return;
      const path = join(folder, name);
      const text = readFileSync(path, 'utf8');
      rmSync(path);
      // Whoever left an older one was killed while it waited.
      if (Date.now() - Number.parseInt(name, 10) < PATIENCE_MS) take(JSON.parse(text));
    }
  };
  const takeInTurn = () => {
    taking = taking.then(takeAll).catch((error) => console.error(`[second start] ${error}`));
  };
  const stopWatching = watchFolder(folder, takeInTurn);
  takeInTurn();
  return () => {
    hasStopped = true;
    stopWatching();
  };
}

function handOverFolder(userData: string): string {
  const folder = join(userData, 'hand-over');
  mkdirSync(folder, { recursive: true });
  return folder;
}

function watchFolder(folder: string, onChange: () => void): () => void {
  try {
    const watcher = watch(folder, onChange).unref();
    return () => watcher.close();
  } catch {
    // Other programs can have used up all that the system watches.
    const timer = setInterval(onChange, 1000).unref();
    return () => clearInterval(timer);
  }
}
