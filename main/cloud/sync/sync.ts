import { platform } from '../../../platform';
import type { ChannelReply } from '../../../shared/contracts';
import { can } from '../../../shared/editions';
import { type MobileRecordingRecord, RECORDING_SYNC_KIND } from '../../../shared/records';
import { accountToken, fingerprintOf } from '../../core/accountToken';
import { joinNext } from '../../core/sharedWork';
import { now } from '../../store/foundations';
import { forgetPendingRecordings, importPendingRecordings } from '../phoneRecordings';
import { pullNews, pushChanges } from './exchange';
import { readSyncState, updateSyncState, withAccount } from './state';
import { createPairing, cutOffTraffic, SyncError } from './transport';

// Keeps the phone's app up to date with the user's study data. Off until the user switches it on.

const AFTER_CHANGE_MS = 10_000;
const EVERY_MS = 5 * 60_000;

// ---- On and off

export async function isSyncEnabled(): Promise<boolean> {
  return can('contentSync') && (await readSyncState()).enabled;
}

/** What was queued and what the service has stay known, so that it goes on from there. */
export async function setSyncEnabled(enabled: boolean): Promise<void> {
  if (!can('contentSync')) return;
  const stored = updateSyncState((state) => ({ ...state, enabled }));
  if (!enabled) cutOffTraffic();
  await stored;
  if (enabled) void syncNow();
}

/** Gets a code that the phone's app asks for. */
export async function pairCreate(): Promise<ChannelReply<'sync:pairCreate'>> {
  if (!can('contentSync')) return { ok: false, error: 'unsupported' };
  const token = await accountToken();
  if (!token) return { ok: false, error: 'unauthenticated' };
  try {
    const pairing = await createPairing(token);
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
export function schedulePush(): void {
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
  const token = !platform.app.sharesUserData() && (await accountToken());
  if (!token) return;
  await goOnAs(fingerprintOf(token));
  // What was just changed here reaches the service before the changes of others are taken in. Those
  // come also when something can't be sent.
  const [pushed] = await Promise.allSettled([pushChanges()]);
  await pullNews();
  void importPendingRecordings(tellPhone);
  if (pushed.status === 'rejected') throw pushed.reason;
  hasFailed = false;
}

async function goOnAs(account: string): Promise<void> {
  const { account: last } = await readSyncState();
  if (last === account) return;
  await updateSyncState((state) => withAccount(state, account));
  // They lie with the other account, and come again with it.
  if (last !== undefined) await forgetPendingRecordings();
}

/** What became of a recording that the phone has sent. */
async function tellPhone(record: MobileRecordingRecord): Promise<void> {
  const { sessionId: id } = record;
  const item = { kind: RECORDING_SYNC_KIND, id, updatedAt: now(), data: record };
  await updateSyncState((state) => ({
    ...state,
    queue: [...state.queue.filter((other) => other.id !== id), item],
  }));
  schedulePush();
}
