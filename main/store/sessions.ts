import { appendFile, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { platform } from '../../platform';
import type { SessionListItem } from '../../shared/records';
import { SESSION_THUMBNAIL_FILE, type Session, type Space } from '../../shared/session';
import { parseSessionFile } from '../../shared/sessionFiles';
import { inTurn, isMissing } from '../core/files';
import { joinNext, mapInParallel } from '../core/sharedWork';
import { tellDeleted } from './deletions';
import { now, SESSION_ID_RE, sessionDir, sessionsRoot } from './foundations';
import { forgetFilesIn, readKept, statOf } from './keptFiles';
import { MEDIA_FOLDERS, type MediaFolder, measureMedia, saveMeasures } from './mediaSizes';
import { assertNotInUse, endUse } from './sessionUse';

export interface StoredSession {
  session: Session;
  /** The absolute path of the session's folder. */
  path: string;
}

export interface SessionMeta {
  id: string;
  title: string;
  tags: string[];
  startedAt: string;
  space: Space;
}

export type DeleteScope = 'all' | 'raw' | 'audio' | 'screenshots' | 'video';

const FILES_AT_ONCE = 16;

/**
 * Every session whose record reads, newest first. A copied folder, whose name is no longer the
 * record's id, is left out: what is done to it would hit the original. Callers share the records
 * and don't change them.
 */
export function readSessions(): Promise<StoredSession[]> {
  return joinNext('sessions', async () => {
    const names = (await namesIn(sessionsRoot())).filter((name) => SESSION_ID_RE.test(name));
    const found = await mapInParallel(names, FILES_AT_ONCE, async (name) => {
      const path = join(sessionsRoot(), name);
      const session = await readRecord(path).catch(() => null);
      return session?.id === name ? { session, path } : null;
    });
    return found
      .filter((stored) => stored !== null)
      .sort((a, b) => compareText(b.session.startedAt, a.session.startedAt));
  });
}

export async function listSessions(): Promise<SessionListItem[]> {
  const sessions = await readSessions();
  const items = await mapInParallel(sessions, FILES_AT_ONCE, listItem);
  await saveMeasures(new Set(sessions.map(({ session }) => session.id)));
  return items;
}

export async function getSession(sessionId: string): Promise<SessionListItem> {
  const path = sessionDir(sessionId);
  return listItem({ session: await readRecord(path), path });
}

/** The record alone, which callers don't change. A missing or invalid one is an error. */
export async function readSession(sessionId: string): Promise<Session> {
  return readRecord(sessionDir(sessionId));
}

/** The list without a look at the media folders. */
export async function listSessionMeta(): Promise<SessionMeta[]> {
  return (await readSessions()).map(({ session: { id, title, tags = [], startedAt, space } }) => ({
    id,
    title,
    tags,
    startedAt,
    space,
  }));
}

/** Opens the session's folder in the file manager, without waiting for it. */
export async function revealSession(sessionId: string): Promise<void> {
  const path = sessionDir(sessionId);
  await stat(path);
  platform.system.openPath(path).catch(() => {});
}

const FOLDERS_OF_SCOPE: Record<Exclude<DeleteScope, 'all'>, readonly MediaFolder[]> = {
  raw: MEDIA_FOLDERS,
  audio: ['mic', 'system'],
  screenshots: ['screenshots'],
  video: ['video'],
};

/** Moves a session, or the media of one kind, to the system's trash. Answers the bytes freed. */
export async function deleteSession(sessionId: string, scope: DeleteScope): Promise<number> {
  const path = sessionDir(sessionId);
  assertNotInUse(sessionId, 'recording');
  if (scope === 'raw' || scope === 'audio') assertNotInUse(sessionId, 'transcription');
  if (scope === 'all') {
    await endUse(sessionId, 'transcription');
    const sizes = await Promise.all(
      MEDIA_FOLDERS.map((folder) => measureMedia(path, folder, false)),
    );
    await platform.system.moveToTrash(path);
    forgetFilesIn(path);
    await tellDeleted('sessions', sessionId);
    return sizes.reduce((sum, { bytes }) => sum + bytes, 0);
  }
  let bytesFreed = 0;
  for (const folder of FOLDERS_OF_SCOPE[scope]) {
    const { bytes } = await measureMedia(path, folder, false);
    if (await moveFolderToTrash(join(path, folder))) bytesFreed += bytes;
  }
  // The joined audio is made from the tracks, and would stay behind as a copy of them.
  if (scope === 'raw' || scope === 'audio') {
    await rm(join(path, '.cache'), { recursive: true, force: true });
  }
  return bytesFreed;
}

/** Adds a line to the session's debug log. Returns at once, and never fails. */
export function captureLog(sessionId: string, line: string): void {
  if (!SESSION_ID_RE.test(sessionId)) return;
  const path = join(sessionDir(sessionId), 'capture-debug.log');
  const entry = `${now()} ${line}\n`;
  inTurn(path, () => appendFile(path, entry)).catch(() => {});
}

async function listItem({ session, path }: StoredSession): Promise<SessionListItem> {
  const stillWritten = session.status === 'recording' || session.status === 'paused';
  const [mic, system, screenshots, video, thumbnailPath] = await Promise.all([
    measureMedia(path, 'mic', stillWritten),
    measureMedia(path, 'system', stillWritten),
    measureMedia(path, 'screenshots', stillWritten),
    measureMedia(path, 'video', stillWritten),
    thumbnailOf(path),
  ]);
  return {
    session,
    path,
    mic: stats(mic),
    systemAudio: stats(system),
    screenshots: stats(screenshots),
    video: stats(video),
    firstScreenshotPath: screenshots.firstJpg ? `screenshots/${screenshots.firstJpg}` : null,
    thumbnailPath,
  };
}

/** The version makes the windows load a changed cover again. */
async function thumbnailOf(path: string): Promise<string | null> {
  const found = await statOf(join(path, SESSION_THUMBNAIL_FILE));
  return found && `${SESSION_THUMBNAIL_FILE}?v=${Math.trunc(found.mtimeMs)}`;
}

function stats({ count, bytes }: { count: number; bytes: number }) {
  return { count, bytes };
}

function readRecord(path: string): Promise<Session> {
  return readKept(join(path, 'session.json'), (text) => parseSessionFile('session.json', text));
}

async function moveFolderToTrash(path: string): Promise<boolean> {
  if (!(await statOf(path))) return false;
  await platform.system.moveToTrash(path);
  return true;
}

async function namesIn(folder: string): Promise<string[]> {
  try {
    return await readdir(folder);
  } catch (error) {
    if (isMissing(error)) return [];
    throw error;
  }
}

function compareText(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0;
}
