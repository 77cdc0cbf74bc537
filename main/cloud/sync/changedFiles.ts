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
import { itemKey } from './engine';
import { jsonOfItem, type SyncItem } from './transport';

// The study data that the user's other devices get: a few files of the workspace, and those of the
// sessions in the study space. Nothing of any other session leaves this computer.

const FILES_AT_ONCE = 16;

export interface FileRef {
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

/** True for what comes from a session's folder. */
export function isOfSession({ kind }: Pick<SyncItem, 'kind'>): boolean {
  return OF_SESSIONS.has(kind);
}

interface Found {
  refs: FileRef[];
  /** Could not be read this time: nothing is known of them, so nothing is told of them. */
  unread: (sessionId: string) => boolean;
}

/** Modification times of files, by the key of their item. */
export type FileTimes = Record<string, string>;

/**
 * Reads what has changed since it was `known` to the other devices. What is gone, or is no longer study
 * data, becomes a deletion; what only can't be read just now does not. `present` is what they know
 * once they have the items.
 */
export async function collectChangedItems(
  known: FileTimes,
): Promise<{ items: SyncItem[]; present: FileTimes }> {
  const { refs, unread } = await listFileRefs();
  const present: FileTimes = {};
  const items: SyncItem[] = [];
  const keep = (key: string) => {
    if (known[key] !== undefined) present[key] = known[key];
  };

  await mapInParallel(refs, FILES_AT_ONCE, async ({ path, ...thing }) => {
    const key = itemKey(thing);
    try {
      const updatedAt = (await stat(path)).mtime.toISOString();
      if (known[key] !== updatedAt) {
        const data = parsed(await readFile(path, 'utf8'));
        if (data !== undefined) {
          const item = { ...thing, updatedAt, data };
          items.push(item);
          // Here others get their turn between two files.
          jsonOfItem(item);
        }
      }
      present[key] = updatedAt;
    } catch (error) {
      if (!isMissing(error)) keep(key);
    }
  });

  for (const key of Object.keys(known)) {
    if (key in present) continue;
    const [kind, sessionId] = key.split('/') as [string, string];
    if (isOfSession({ kind }) && unread(sessionId)) keep(key);
    else if (kind !== 'gamification') {
      items.push({ kind, id: key.slice(kind.length + 1), updatedAt: now(), deleted: true });
    }
  }
  return { items, present };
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
  const { id, space } = await readSession(sessionId);
  if (id !== sessionId || space !== 'study') return [];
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

/** A damaged file is told of again once it changes. */
function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
