import { z } from 'zod';
import { coalescedAtomicWrite, copyAside } from '../../core/files';
import { readJson, userDataFile } from '../../store/foundations';
import { jsonWithItems, SyncItem } from './transport';

/** `sync-state.json`. */
const SyncState = z.object({
  enabled: z.boolean().default(false),
  cursor: z.number().default(0),
  queue: z.array(SyncItem).default([]),
  /** When each file that the service has was changed, by the key of its item. */
  pushed: z.record(z.string(), z.string()).default({}),
});
export type SyncState = z.infer<typeof SyncState>;

/** Kept in memory: with a queue of transcripts it is too large to be read each time. */
let held: SyncState | undefined;

export async function readSyncState(): Promise<SyncState> {
  if (held) return held;
  const read = await readJson(path(), SyncState);
  if (read.state === 'invalid') await copyAside(path());
  held ??= read.state === 'ok' ? read.value : SyncState.parse({});
  return held;
}

/**
 * Holds at once, and settles when it is on the disk. A change that can't be written holds as long as
 * the program runs, and is written with the next one.
 */
export async function updateSyncState(change: (state: SyncState) => SyncState): Promise<void> {
  await readSyncState();
  held = change(held!);
  const { queue, ...rest } = held;
  await coalescedAtomicWrite(path(), jsonWithItems(rest, 'queue', queue));
}

function path(): string {
  return userDataFile('sync-state.json');
}
