import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Runs in a user data folder of its own, which is gone afterwards. */
export async function withUserData<T>(run: (folder: string) => Promise<T>): Promise<T> {
  const before = process.env.ORBELO_USER_DATA;
  const folder = await mkdtemp(join(tmpdir(), 'orbelo-bench-'));
  process.env.ORBELO_USER_DATA = folder;
  try {
    return await run(folder);
  } finally {
    await rm(folder, { recursive: true, force: true });
    if (before === undefined) delete process.env.ORBELO_USER_DATA;
    else process.env.ORBELO_USER_DATA = before;
  }
}
