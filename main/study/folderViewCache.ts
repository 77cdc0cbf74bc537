import { createHash } from 'node:crypto';
import { mkdir, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import type { EventPayload } from '../../shared/events';
import { coalescedAtomicWrite, flushCoalescedWrites } from '../core/files';
import { emitEvent } from '../core/ipc';
import { joinNext, mapInParallel } from '../core/sharedWork';
import { listArtifactTypes } from '../store/artifactTypes';
import { onDeleted } from '../store/deletions';
import { type FolderMember, resolveFolderMembers } from '../store/folderMembers';
import { now, readJson, sessionDir, userDataFile } from '../store/foundations';
import { statOf } from '../store/keptFiles';

/** What is made from the artifacts of all sessions in a folder, and from which files besides. */
export interface FolderView<T> {
  key: string;
  /** How the windows know it. */
  event: EventPayload<'folder:viewUpdated'>['view'];
  sessionFiles: string[];
  workspaceFiles?: string[];
  /** For what changes with the calendar: the day, say. */
  period?(): string;
  compute(folderId: string): Promise<T>;
  /** For what changes with time alone: when it is next out of date, as seen at that moment. */
  until?(folderId: string, since: string): Promise<string | undefined>;
}

/**
 * The view as it was last computed, at once. If anything has changed since, it is computed again in the
 * background, and an event tells the windows to ask again. With `fresh` the answer waits for that.
 */
export async function getCached<T>(
  view: FolderView<T>,
  folderId: string,
  { fresh = false } = {},
): Promise<T> {
  if (!/^[\w-]{1,64}$/.test(folderId)) return view.compute(folderId);
  const known = (await entriesOf(folderId))[view.key];
  const newest = joinNext(`folder view ${folderId}/${view.key}`, () => refresh(view, folderId));
  if (!known || fresh) return newest;
  newest.catch((error) => console.error(`[folderCache] ${view.key} failed: ${error}`));
  return known.data as T;
}

/** For a folder that is gone. */
export async function deleteCachedViews(folderId: string): Promise<void> {
  held.delete(folderId);
  await flushCoalescedWrites(cachePath(folderId));
  await rm(cachePath(folderId), { force: true });
}

onDeleted('folders', 'deleteCachedViews', deleteCachedViews);

async function refresh<T>(view: FolderView<T>, folderId: string): Promise<T> {
  const startedAt = now();
  const holding = entriesOf(folderId);
  const entries = await holding;
  const members = await resolveFolderMembers(folderId);
  // Taken before the view is computed: what changes meanwhile then shows next time.
  const sig = await signatureOf(view, members);
  const known = entries[view.key];
  const isOver = known?.until !== undefined && known.until <= startedAt;
  if (known?.sig === sig && !isOver) {
    refreshWhenOver(view, folderId, known.until);
    return known.data as T;
  }

  const data = await view.compute(folderId);
  const until = await view.until?.(folderId, startedAt);
  refreshWhenOver(view, folderId, until);
  await mkdir(userDataFile(CACHE_FOLDER), { recursive: true }).catch(() => {});
  const isDeleted = held.get(folderId) !== holding;
  // An empty folder, or one that never was, isn't worth a file.
  if (isDeleted || (!known && members.length === 0)) return data;
  entries[view.key] = { sig, until, data };
  const file: CacheFile = { schemaVersion: CACHE_VERSION, entries };
  coalescedAtomicWrite(cachePath(folderId), JSON.stringify(file)).catch(() => {});
  if (known && JSON.stringify(known.data) !== JSON.stringify(data)) {
    emitEvent('folder:viewUpdated', { folderId, view: view.event });
  }
  return data;
}

const DAY_MS = 86_400_000;
const alarms = new Map<string, NodeJS.Timeout>();

/** A window that shows the view hears of what time alone has changed. */
function refreshWhenOver(view: FolderView<unknown>, folderId: string, until?: string): void {
  const key = `${folderId}/${view.key}`;
  clearTimeout(alarms.get(key));
  alarms.delete(key);
  if (!until) return;
  // Timers know no longer times than some weeks.
  const waitMs = Math.min(Date.parse(until) - Date.now(), DAY_MS);
  const refreshNow = () => void getCached(view, folderId).catch(() => {});
  alarms.set(key, setTimeout(refreshNow, waitMs).unref());
}

// ---- What a view is made from

const TYPES_ON_THEIR_OWN = ['summary', 'tasks', 'decisions', 'mentions'];

/** Differs once one of the view's files has changed, or a session has come, gone or got another title. */
async function signatureOf(view: FolderView<unknown>, members: FolderMember[]): Promise<string> {
  const artifacts = (await listArtifactTypes())
    .filter(({ id }) => !TYPES_ON_THEIR_OWN.includes(id))
    .map(({ id }) => `${id}.json`);
  const sessions = await mapInParallel(members, 8, async ({ sessionId, title }) => {
    const folder = sessionDir(sessionId);
    const readings = join(folder, 'extractions');
    const times = [await timesIn(folder, [...view.sessionFiles, ...artifacts])];
    // Most sessions have one reading only.
    for (const id of (await statOf(readings)) ? await namesIn(readings) : []) {
      times.push(await timesIn(join(readings, id), artifacts));
    }
    return [sessionId, title, times];
  });
  const workspace = await timesIn(userDataFile(), view.workspaceFiles ?? []);
  return createHash('sha256')
    .update(JSON.stringify([sessions, workspace, view.period?.()]))
    .digest('hex');
}

async function timesIn(folder: string, files: string[]): Promise<unknown[]> {
  const names = await namesIn(folder);
  const present = files.filter((file) => names.includes(file));
  return Promise.all(
    present.map(async (file) => [file, (await statOf(join(folder, file)))?.mtimeMs]),
  );
}

function namesIn(folder: string): Promise<string[]> {
  return readdir(folder).catch(() => []);
}

// ---- Where the views are kept

const CACHE_FOLDER = 'folder-study-cache';
/** To be raised when the shape of a view changes. */
const CACHE_VERSION = 1;

const CacheFile = z.object({
  schemaVersion: z.literal(CACHE_VERSION),
  entries: z.record(
    z.string(),
    z.object({ sig: z.string(), until: z.string().optional(), data: z.unknown() }),
  ),
});
type CacheFile = z.infer<typeof CacheFile>;

const held = new Map<string, Promise<CacheFile['entries']>>();

/** Read once; a file that is missing or damaged is made anew. */
function entriesOf(folderId: string): Promise<CacheFile['entries']> {
  const entries =
    held.get(folderId) ??
    readJson(cachePath(folderId), CacheFile).then(
      (read) => (read.state === 'ok' ? read.value.entries : {}),
      () => ({}),
    );
  held.set(folderId, entries);
  return entries;
}

function cachePath(folderId: string): string {
  return userDataFile(CACHE_FOLDER, `${folderId}.json`);
}
