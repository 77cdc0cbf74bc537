import { z } from 'zod';
import { coalescedAtomicWrite, copyAside } from '../../core/files';
import { readJson, userDataFile } from '../../store/foundations';
import { itemKey, SyncItem } from './transport';

/** When files were changed, by the key of their item. */
const FileTimes = z.record(z.string(), z.string());
export type FileTimes = z.infer<typeof FileTimes>;

/** The service may have any version of the file, or none. */
export const UNKNOWN = 'unknown';

/** `sync-state.json`. */
const SyncState = z.object({
  enabled: z.boolean().default(false),
  /** Whom all that follows is about, by the fingerprint of the account. */
  account: z.string().optional(),
  /** The service's count of changes up to which they have been taken in here. */
  cursor: z.number().default(0),
  /** What the service has still to get beside the files. */
  queue: z.array(SyncItem).default([]),
  /** The files as the service has them. */
  pushed: FileTimes.default({}),
  /** The same of the account before this one, which may come back. */
  previous: z.object({ account: z.string(), pushed: FileTimes }).optional(),
});
export type SyncState = z.infer<typeof SyncState>;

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
  await coalescedAtomicWrite(path(), JSON.stringify(held));
}

/** The service has another version of the file than this computer's. */
export function sendAgain(file: SyncItem): Promise<void> {
  return updateSyncState((state) => ({
    ...state,
    pushed: { ...state.pushed, [itemKey(file)]: UNKNOWN },
  }));
}

/**
 * Another account has none of the files, and everything for this computer is new. The one before hears,
 * when it comes back, what has changed and what was deleted meanwhile.
 */
export function withAccount(state: SyncState, account: string): SyncState {
  const { account: last, pushed, previous } = state;
  if (last === undefined) return { ...state, account };
  return {
    ...state,
    account,
    cursor: 0,
    queue: [],
    pushed: previous?.account === account ? previous.pushed : {},
    previous: { account: last, pushed },
  };
}

function path(): string {
  return userDataFile('sync-state.json');
}
