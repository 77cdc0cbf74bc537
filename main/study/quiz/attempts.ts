import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { type ZodType, z } from 'zod';
import {
  FolderQuizAttemptWire,
  type QuizAttemptSummaryWire,
  QuizAttemptWire,
  SpaceQuizAttemptWire,
} from '../../../shared/records';
import { Id, Space } from '../../../shared/session';
import { mapInParallel } from '../../core/sharedWork';
import { changeJson, readJson, sessionDir, userDataFile } from '../../store/foundations';
import { listSessionMeta } from '../../store/sessions';
import { assertFolderId, FOLDER_QUIZ_FOLDER } from './banks';

// Every quiz that was taken, in the order they were saved.

export const QUIZ_ATTEMPTS_FILENAME = 'quiz-attempts.json';

const QuizAttemptsFile = z.object({
  schemaVersion: z.literal(1),
  sessionId: Id,
  attempts: z.array(QuizAttemptWire),
});
type QuizAttemptsFile = z.infer<typeof QuizAttemptsFile>;

const FolderQuizAttemptsFile = z.object({
  schemaVersion: z.literal(1),
  folderId: Id,
  attempts: z.array(FolderQuizAttemptWire),
});
type FolderQuizAttemptsFile = z.infer<typeof FolderQuizAttemptsFile>;

const SpaceQuizAttemptsFile = z.object({
  schemaVersion: z.literal(1),
  space: Space,
  attempts: z.array(SpaceQuizAttemptWire),
});
type SpaceQuizAttemptsFile = z.infer<typeof SpaceQuizAttemptsFile>;

// ---- Saving one

export function appendQuizAttempt(sessionId: string, attempt: QuizAttemptWire): Promise<void> {
  return append(ofSession(sessionId), attempt);
}

export function appendFolderQuizAttempt(
  folderId: string,
  attempt: FolderQuizAttemptWire,
): Promise<void> {
  return append(ofFolder(folderId), attempt);
}

export function appendSpaceQuizAttempt(space: Space, attempt: SpaceQuizAttemptWire): Promise<void> {
  return append(ofSpace(space), attempt);
}

// ---- Reading them

export function readQuizAttempts(sessionId: string): Promise<QuizAttemptsFile> {
  return read(ofSession(sessionId));
}

export function readFolderQuizAttempts(folderId: string): Promise<FolderQuizAttemptsFile> {
  return read(ofFolder(folderId));
}

export function readSpaceQuizAttempts(space: Space): Promise<SpaceQuizAttemptsFile> {
  return read(ofSpace(space));
}

const SESSIONS_AT_ONCE = 8;

/** Of all sessions, oldest first and without their answers. */
export async function allQuizAttempts(): Promise<QuizAttemptSummaryWire[]> {
  const sessions = await listSessionMeta();
  const found = await mapInParallel(sessions, SESSIONS_AT_ONCE, async ({ id, title }) => {
    const { attempts } = await readQuizAttempts(id);
    return attempts.map(({ answers, scope, ...summary }) => ({ ...summary, sessionTitle: title }));
  });
  return found.flat().sort((a, b) => (a.completedAt < b.completedAt ? -1 : 1));
}

// ---- The files

interface AttemptsFile<T> {
  path: string;
  schema: ZodType<T>;
  empty: T;
}

function ofSession(sessionId: string): AttemptsFile<QuizAttemptsFile> {
  return {
    path: join(sessionDir(sessionId), QUIZ_ATTEMPTS_FILENAME),
    schema: QuizAttemptsFile,
    empty: { schemaVersion: 1, sessionId, attempts: [] },
  };
}

function ofFolder(folderId: string): AttemptsFile<FolderQuizAttemptsFile> {
  assertFolderId(folderId);
  return {
    path: userDataFile(FOLDER_QUIZ_FOLDER, `${folderId}.json`),
    schema: FolderQuizAttemptsFile,
    empty: { schemaVersion: 1, folderId, attempts: [] },
  };
}

function ofSpace(space: Space): AttemptsFile<SpaceQuizAttemptsFile> {
  return {
    path: userDataFile('space-quiz', `${Space.parse(space)}.json`),
    schema: SpaceQuizAttemptsFile,
    empty: { schemaVersion: 1, space, attempts: [] },
  };
}

async function read<T>({ path, schema, empty }: AttemptsFile<T>): Promise<T> {
  const read = await readJson(path, schema).catch(() => null);
  return read?.state === 'ok' ? read.value : empty;
}

/** An attempt that comes again replaces itself. A damaged file is kept aside. */
async function append<A extends { id: string }, T extends { attempts: A[] }>(
  { path, schema, empty }: AttemptsFile<T>,
  attempt: A,
): Promise<void> {
  // A session that is gone gets no folder anew.
  if (!('sessionId' in empty)) await mkdir(dirname(path), { recursive: true });
  await changeJson(
    path,
    schema,
    () => empty,
    (file) => ({
      ...file,
      attempts: [...file.attempts.filter(({ id }) => id !== attempt.id), attempt],
    }),
  );
}
