import { accountToken, fingerprintOf } from '../../core/accountToken';
import { breathe } from '../../core/sharedWork';
import { type ChangedFile, findChanges, itemOf } from './changedFiles';
import { applyPulled } from './pulledItems';
import { type FileTimes, readSyncState, type SyncState, UNKNOWN, updateSyncState } from './state';
import { itemKey, pull, push, SyncError, type SyncItem } from './transport';

// What this computer and the service tell each other. Each batch and each page counts as soon as it is
// through, so that it goes on from there after the line broke or the program ended.

/** The service takes no more items at once. */
const PUSH_BATCH = 500;
/** Nor endlessly much. */
const MOST_BYTES = 4 * 1024 ** 2;

// ---- To the service

export async function pushChanges(): Promise<void> {
  const { queue, pushed } = await readSyncState();
  await send(queue, (state, sent) => ({
    ...state,
    // What was queued of the same thing meanwhile is newer, and still has to go.
    queue: state.queue.filter((item) => !sent.includes(item)),
  }));
  const { changed, gone } = await findChanges(pushed);
  if (changed.length > 0) {
    // They may arrive without an answer. Should they be deleted before the next try, others must hear it.
    const unsure = Object.fromEntries(changed.map((file) => [itemKey(file), UNKNOWN]));
    await updateSyncState((state) => ({ ...state, pushed: { ...unsure, ...state.pushed } }));
  }
  await send(contentsOf(gone, changed), (state, sent) => ({
    ...state,
    pushed: withTimesOf(sent, state.pushed),
  }));
}

/** Files are read when their turn comes: a library of transcripts would fill the memory. */
async function* contentsOf(gone: SyncItem[], changed: ChangedFile[]): AsyncGenerator<SyncItem> {
  yield* gone;
  for (const file of changed) {
    await breathe();
    const item = await itemOf(file);
    if (item) yield item;
  }
}

function withTimesOf(sent: SyncItem[], pushed: FileTimes): FileTimes {
  const times = { ...pushed };
  for (const item of sent) {
    if (item.deleted) delete times[itemKey(item)];
    else times[itemKey(item)] = item.updatedAt;
  }
  return times;
}

type Items = Iterable<SyncItem> | AsyncIterable<SyncItem>;

async function send(
  items: Items,
  withSent: (state: SyncState, sent: SyncItem[]) => SyncState,
): Promise<void> {
  for await (const batch of inBatches(items)) {
    await sendBatch(batch);
    const sent = batch.map(({ item }) => item);
    await updateSyncState((state) => withSent(state, sent));
  }
}

interface Piece {
  item: SyncItem;
  json: string;
}

export async function* inBatches(items: Items): AsyncGenerator<Piece[]> {
  let batch: Piece[] = [];
  let bytes = 0;
  for await (const item of items) {
    const json = JSON.stringify(item);
    const size = Buffer.byteLength(json);
    if (batch.length === PUSH_BATCH || (batch.length > 0 && bytes + size > MOST_BYTES)) {
      yield batch;
      batch = [];
      bytes = 0;
    }
    batch.push({ item, json });
    bytes += size;
  }
  if (batch.length > 0) yield batch;
}

/** What is too much for the service goes in halves; an item too large by itself is passed over. */
async function sendBatch(batch: Piece[]): Promise<void> {
  try {
    const items = batch.map(({ json }) => json);
    await push(await signedInToken(), items);
  } catch (error) {
    if (!(error instanceof SyncError && error.status === 413)) throw error;
    if (batch.length === 1) {
      console.warn(`[sync] ${itemKey(batch[0]!.item)} is too large for the service`);
      return;
    }
    const half = Math.ceil(batch.length / 2);
    await sendBatch(batch.slice(0, half));
    await sendBatch(batch.slice(half));
  }
}

// ---- From the service

export async function pullNews(): Promise<void> {
  for (;;) {
    const { cursor: since, pushed } = await readSyncState();
    const page = await pull(await signedInToken(), since);
    // What was sent from here comes back with it, and has often changed here since.
    const isOwn = (item: SyncItem) => !item.deleted && pushed[itemKey(item)] === item.updatedAt;
    await applyPulled(page.items.filter((item) => !isOwn(item)));
    // A page that leads nowhere would come again and again.
    if (page.cursor <= since) return;
    await updateSyncState((state) => ({ ...state, cursor: page.cursor }));
    if (!page.hasMore) return;
  }
}

/** Asked for each request: the user may sign out, or switch sync off, while others are under way. */
async function signedInToken(): Promise<string> {
  const { enabled, account } = await readSyncState();
  const token = enabled && (await accountToken());
  if (token && fingerprintOf(token) === account) return token;
  throw new SyncError('unauthenticated', 0);
}
