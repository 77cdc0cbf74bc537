import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { GAMIFICATION_FILENAME } from '../../../shared/gamification';
import { isMissing } from '../../core/files';
import { mapInParallel } from '../../core/sharedWork';
import {
  now,
  SESSION_ID_RE,
  sessionDir,
  sessionsRoot,
  userDataFile,
} from '../../store/foundations';
import { artifactPath, listExtractions } from '../../store/readings';
import { readSession } from '../../store/sessions';
import { MOBILE_CARDS_SESSION_ID } from '../../study/ownCards';
import { QUIZ_BANK_FILENAME } from '../../study/quiz/banks';
import { REVIEW_STATE_FILENAME } from '../../study/reviewState';
import { SOCIAL_FILENAME } from '../leagues';
import type { FileTimes } from './state';
import { itemKey, type SyncItem } from './transport';

// The study data that the user's other devices get: a few files of the workspace, and those of the
// sessions in the study space. Nothing of any other session leaves this computer.

const FILES_AT_ONCE = 16;

interface FileRef {
  kind: string;
  id: string;
  path: string;
}

/** What lies in the folder of each study session, and in that of each of its readings. */
const SESSION_FILES = {
  session: 'session.json',
  extraction: 'extractions.json',
  review: REVIEW_STATE_FILENAME,
  transcript: 'transcript.json',
};
const READING_FILES = {
  flashcard: 'flashcards.json',
  concept: 'key_concepts.json',
  quiz: QUIZ_BANK_FILENAME,
};
const OF_SESSIONS = new Set(Object.keys({ ...SESSION_FILES, ...READING_FILES }));

interface Found {
  refs: FileRef[];
  /** Could not be read this time: nothing is known of them, so nothing is told of them. */
  unread: (sessionId: string) => boolean;
}

export interface ChangedFile extends FileRef {
  updatedAt: string;
  bytes: number;
}

/**
 * What has changed since the files were as `known` to the other devices, the small ones first. `gone`
 * are the items of files that were deleted or are no longer study data, and not of what only can't be
 * read just now.
 */
export async function findChanges(
  known: FileTimes,
): Promise<{ changed: ChangedFile[]; gone: SyncItem[] }> {
  const { refs, unread } = await listFileRefs();
  const missing = new Set(Object.keys(known));
  const changed: ChangedFile[] = [];
  await mapInParallel(refs, FILES_AT_ONCE, async (ref) => {
    const key = itemKey(ref);
    try {
      const { mtime, size: bytes } = await stat(ref.path);
      const updatedAt = mtime.toISOString();
      if (known[key] !== updatedAt) changed.push({ ...ref, updatedAt, bytes });
      missing.delete(key);
    } catch (error) {
      if (!isMissing(error)) missing.delete(key);
    }
  });

  const gone = [...missing].flatMap((key) => {
    const [kind, sessionId] = key.split('/') as [string, string];
    const isUnknown = OF_SESSIONS.has(kind) && unread(sessionId);
    if (isUnknown || kind === 'gamification') return [];
    return [{ kind, id: key.slice(kind.length + 1), updatedAt: now(), deleted: true }];
  });
  return { changed: changed.sort((a, b) => a.bytes - b.bytes), gone };
}

/**
 * With the file's content as it is now. Null when there is nothing to send: it doesn't parse, or its
 * session was deleted or has left the study space meanwhile.
 */
export async function itemOf({ kind, id, path, updatedAt }: ChangedFile): Promise<SyncItem | null> {
  try {
    if (OF_SESSIONS.has(kind) && !(await isStudied(id.split('/')[0]!))) return null;
    return { kind, id, updatedAt, data: JSON.parse(await readFile(path, 'utf8')) };
  } catch (error) {
    console.warn(`[sync] ${kind}/${id} can't be sent: ${error}`);
    return null;
  }
}

async function listFileRefs(): Promise<Found> {
  const refs: FileRef[] = [
    { kind: 'gamification', id: 'profile', path: userDataFile(GAMIFICATION_FILENAME) },
    { kind: 'folder', id: 'tree', path: userDataFile('folders.json') },
    { kind: 'social', id: 'state', path: userDataFile(SOCIAL_FILENAME) },
  ];
  // Sessions are deleted one by one, so without their folder it is the folder that can't be read.
  const names = await readdir(sessionsRoot()).catch(() => null);
  if (!names) return { refs, unread: () => true };

  const unread = new Set<string>();
  const ids = names.filter((name) => SESSION_ID_RE.test(name) && name !== MOBILE_CARDS_SESSION_ID);
  const ofSessions = await mapInParallel(ids, FILES_AT_ONCE, async (id) => {
    try {
      return await refsOfSession(id);
    } catch (error) {
      if (!isMissing(error)) unread.add(id);
      return [];
    }
  });
  return { refs: [...refs, ...ofSessions.flat()], unread: (id) => unread.has(id) };
}

async function refsOfSession(sessionId: string): Promise<FileRef[]> {
  if (!(await isStudied(sessionId))) return [];
  const extractions = await listExtractions(sessionId);
  return [
    ...Object.entries(SESSION_FILES).map(([kind, file]) => ({
      kind,
      id: sessionId,
      path: join(sessionDir(sessionId), file),
    })),
    ...extractions.flatMap(({ id: extractionId }) =>
      Object.entries(READING_FILES).map(([kind, file]) => ({
        kind,
        id: `${sessionId}/${extractionId}`,
        path: artifactPath(sessionId, extractionId, file),
      })),
    ),
  ];
}

/** A copied folder has another session's record. */
async function isStudied(sessionId: string): Promise<boolean> {
  const { id, space } = await readSession(sessionId);
  return id === sessionId && space === 'study';
}
