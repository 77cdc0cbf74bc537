import { platform } from '../../../platform';
import type { ChannelReply } from '../../../shared/contracts';
import { can } from '../../../shared/editions';
import { type MobileRecordingRecord, RECORDING_SYNC_KIND } from '../../../shared/records';
import { accountToken } from '../../core/accountToken';
import { joinNext } from '../../core/sharedWork';
import { now } from '../../store/foundations';
import { importPendingRecordings } from '../phoneRecordings';
import { postToService } from '../services';
import { collectChangedItems, type FileTimes, isOfSession } from './changedFiles';
import { itemKey, SyncEngine } from './engine';
import { applyPulled } from './pulledItems';
import { readSyncState, updateSyncState } from './state';
import { createTransport, SyncError, type SyncItem } from './transport';

// Keeps the phone's app up to date with the user's study data. Off until the user switches it on.

const AFTER_CHANGE_MS = 10_000;
const EVERY_MS = 5 * 60_000;
/** A first push carries whole transcripts. */
const LONGEST_REQUEST_MS = 5 * 60_000;

/** Cuts off what is under way when the user switches sync off. */
let traffic = new AbortController();

const transport = createTransport((path, body) =>
  postToService('sync', path, body, {
    signal: AbortSignal.any([traffic.signal, AbortSignal.timeout(LONGEST_REQUEST_MS)]),
  }),
);

const engine = new SyncEngine({
  transport,
  store: {
    load: readSyncState,
    save: ({ cursor, queue }) => updateSyncState((state) => ({ ...state, cursor, queue })),
  },
  token: async () => ((await isSyncEnabled()) ? accountToken() : undefined),
});

// ---- On and off

export async function isSyncEnabled(): Promise<boolean> {
  return can('contentSync') && (await readSyncState()).enabled;
}

/** What was queued and what the service has stay known, so that it goes on from there. */
export async function setSyncEnabled(enabled: boolean): Promise<void> {
  if (!can('contentSync')) return;
  const stored = updateSyncState((state) => ({ ...state, enabled }));
  if (!enabled) {
    traffic.abort();
    traffic = new AbortController();
  }
  await stored;
  if (enabled) void syncNow();
}

/** Gets a code that the phone's app asks for. */
export async function pairCreate(): Promise<ChannelReply<'sync:pairCreate'>> {
  if (!can('contentSync')) return { ok: false, error: 'unsupported' };
  const token = await accountToken();
  if (!token) return { ok: false, error: 'unauthenticated' };
  try {
    const pairing = await transport.pairCreate(token);
    await setSyncEnabled(true);
    return { ok: true, ...pairing };
  } catch (error) {
    return { ok: false, error: error instanceof SyncError ? error.code : 'error' };
  }
}

// ---- When

/** At the start, and then every few minutes. */
export async function startSync(): Promise<void> {
  if (!can('contentSync')) return;
  setInterval(syncNow, EVERY_MS).unref();
  await syncNow();
}

let soon: NodeJS.Timeout | undefined;

/** A while after the last of a burst of changes. */
export function scheduleSync(): void {
  if (!can('contentSync')) return;
  clearTimeout(soon);
  soon = setTimeout(syncNow, AFTER_CHANGE_MS).unref();
}

let hasFailed = false;

/** The last time something should have gone to the service, or come from it, it couldn't. */
export function hasSyncFailed(): boolean {
  return hasFailed;
}

/** Does nothing while sync is off. Never fails: what could not be sent waits for the next time. */
export function syncNow(): Promise<void> {
  return joinNext('sync', async () => {
    try {
      if (await isSyncEnabled()) await runCycle();
    } catch (error) {
      hasFailed = true;
      console.warn(`[sync] ${error}`);
    }
  });
}

async function runCycle(): Promise<void> {
  // With two programs on the same folder, the first one syncs.
  if (platform.app.sharesUserData() || !(await accountToken())) return;
  const { queue, pushed } = await readSyncState();
  // What waits already is not read again. But it, too, may have been deleted meanwhile, or have left
  // the study space: then it must not go out any more.
  const waiting = queue.filter(isOfSession);
  const { items, present } = await collectChangedItems({ ...pushed, ...timesOf(waiting) });
  await engine.enqueueMany(items);
  // What was sent comes back with the next answer, and has often changed here since.
  const isOwn = (item: SyncItem) => !item.deleted && present[itemKey(item)] === item.updatedAt;
  const { ok } = await engine.sync((pulled) => applyPulled(pulled.filter((item) => !isOwn(item))));
  hasFailed = !ok;
  await updateSyncState((state) => {
    // What reached the service before the line broke needn't go again.
    const left = new Set(state.queue.map(itemKey));
    const sent = [...waiting, ...items].filter((item) => !item.deleted && !left.has(itemKey(item)));
    return { ...state, pushed: ok ? present : { ...state.pushed, ...timesOf(sent) } };
  });
  if (ok) void importPendingRecordings(tellPhone);
}

function timesOf(items: SyncItem[]): FileTimes {
  return Object.fromEntries(items.map((item) => [itemKey(item), item.updatedAt]));
}

/** What became of a recording that the phone has sent. */
async function tellPhone(record: MobileRecordingRecord): Promise<void> {
  const { sessionId: id } = record;
  await engine.enqueueMany([{ kind: RECORDING_SYNC_KIND, id, updatedAt: now(), data: record }]);
  scheduleSync();
}
