import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** The name tells whose it is, so that what a killed start has left is known. */
const NAME = /^orbelo-(\d+)-\w{6}$/;

let own = '';

/** Gone with this process. */
export function temporaryFolder(): string {
  // Some systems clear their temporary folder while the program runs.
  if (!existsSync(own)) {
    const folder = mkdtempSync(join(tmpdir(), `orbelo-${process.pid}-`));
    process.once('exit', () => rmSync(folder, { recursive: true, force: true }));
    own = folder;
  }
  return own;
}

/** What was said in a meeting can lie in them. */
export async function removeFoldersOfKilledStarts(): Promise<void> {
  for (const name of await readdir(tmpdir())) {
    const [, pid] = NAME.exec(name) ?? [];
    if (!pid || isRunning(Number(pid))) continue;
    await rm(join(tmpdir(), name), { recursive: true, force: true }).catch(() => {}); // another user's
  }
}

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0); // sends nothing
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'ESRCH';
  }
}
