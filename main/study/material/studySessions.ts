import { mkdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { BUILD } from '../../../shared/build';
import { codeOf } from '../../../shared/failures';
import { messageOf } from '../../../shared/messageOf';
import { SCHEMA_VERSION, type Session } from '../../../shared/session';
import { serializeSessionFile, type Utterance } from '../../../shared/sessionFiles';
import { generateArtifact } from '../../ai/lensArtifacts';
import { generateStep } from '../../ai/readingPipeline';
import { atomicWriteFile } from '../../core/files';
import { emitEvent } from '../../core/ipc';
import {
  addSessionToFolder,
  createFolder,
  deleteFolder,
  readFolders,
  removeSessionFromFolder,
  setFolderDefaultLens,
} from '../../store/folders';
import { cut, sessionDir } from '../../store/foundations';
import { getLens } from '../../store/lenses';
import { PRIMARY_EXTRACTION_ID, setExtractionLens } from '../../store/readings';
import { newSessionId, UNFINISHED } from '../../store/sessionFolder';

// Study material that was never recorded becomes a session like any other: its transcript is made
// from the material, and it lies in a course, a folder that reads its sessions as a student does.

export const STUDENT_LENS_ID = 'student';
export const LONGEST_TITLE = 512;

/** Where material goes: an existing course, or a new one of this name. */
export interface CourseTarget {
  folderId?: string;
  courseName?: string;
}

export interface DeckResult {
  folderId: string;
  sessionId: string;
  cardCount: number;
  /** Why the model has drawn no cards. */
  failure?: string;
}

export type Passage = Pick<Utterance, 'startSec' | 'endSec' | 'text'>;

/** Answers the new session's id. `addFiles` puts what lies beside the transcript into its folder. */
export async function writeStudySession(
  title: string,
  passages: Passage[],
  speakerLabel: string,
  {
    durationSec = 0,
    addFiles,
  }: {
    durationSec?: number;
    addFiles?: (folder: string, sessionId: string) => Promise<void>;
  } = {},
): Promise<string> {
  const startedMs = Date.now();
  const record = {
    title: cut(title.trim(), LONGEST_TITLE) || 'Untitled notes',
    startedAt: new Date(startedMs).toISOString(),
    endedAt: new Date(startedMs + durationSec * 1000).toISOString(),
    producedBy: `orbelo@${BUILD.version}`,
  };
  return createStudySession(record, async (folder, sessionId) => {
    const transcript = serializeSessionFile('transcript.json', {
      schemaVersion: SCHEMA_VERSION,
      sessionId,
      speakers: [{ id: 'spk_1', label: speakerLabel }],
      utterances: passages.map((passage, index) => ({
        id: `u${index}`,
        speakerId: 'spk_1',
        ...passage,
        kind: 'final',
      })),
    });
    await atomicWriteFile(join(folder, 'transcript.json'), transcript);
    await addFiles?.(folder, sessionId);
  });
}

/**
 * Answers the new session's id. It appears whole: `addFiles` puts all but the record into its folder,
 * which gets its name only then.
 */
export async function createStudySession(
  record: Omit<Session, 'schemaVersion' | 'id' | 'status' | 'sources' | 'space'>,
  addFiles: (folder: string, sessionId: string) => Promise<void>,
): Promise<string> {
  const id = newSessionId();
  const text = serializeSessionFile('session.json', {
    ...record,
    schemaVersion: SCHEMA_VERSION,
    id,
    status: 'ready',
    sources: ['imported'],
    space: 'study',
  });
  const folder = sessionDir(`${UNFINISHED}${id}`);
  await mkdir(folder, { recursive: true });
  try {
    await addFiles(folder, id);
    await atomicWriteFile(join(folder, 'session.json'), text);
    await rename(folder, sessionDir(id));
    return id;
  } catch (error) {
    await rm(folder, { recursive: true, force: true });
    throw error;
  }
}

/** Answers the course's id. A folder that can hold no session is refused before anything is written. */
export async function ensureCourse({ folderId, courseName }: CourseTarget): Promise<string> {
  if (folderId) {
    const { folders } = await readFolders();
    const folder = folders.find(({ id }) => id === folderId);
    if (!folder) throw new Error(`folder ${folderId} not found`);
    if (folder.kind !== 'manual') throw new Error('cannot add session to a dynamic folder');
  }
  const id =
    folderId ||
    (
      await createFolder({
        name: courseName?.trim() || 'My course',
        kind: 'manual',
        space: 'study',
      })
    ).id;
  await setFolderDefaultLens(id, STUDENT_LENS_ID);
  return id;
}

/**
 * Makes sessions and files them into a course. They are read as a student does, unless `file` hears
 * that they have been read already. When it fails nothing of it stays, so that another try makes no
 * second course.
 */
export async function addToCourse<T>(
  target: CourseTarget,
  add: (file: (sessionId: string, isRead?: boolean) => Promise<void>) => Promise<T>,
): Promise<T & { folderId: string }> {
  const folderId = await ensureCourse(target);
  const added: string[] = [];
  try {
    const result = await add(async (sessionId, isRead = false) => {
      added.push(sessionId);
      await addSessionToFolder(folderId, sessionId);
      if (!isRead) await setExtractionLens(sessionId, PRIMARY_EXTRACTION_ID, STUDENT_LENS_ID);
    });
    return { ...result, folderId };
  } catch (error) {
    for (const sessionId of added) {
      await removeSessionFromFolder(folderId, sessionId).catch(() => {});
      await rm(sessionDir(sessionId), { recursive: true, force: true }).catch(() => {});
    }
    if (!target.folderId) await deleteFolder(folderId).catch(() => {});
    throw error;
  }
}

/** Files a new session, and has the model draw its cards. The rest of what students get follows. */
export async function finishDeck(
  target: CourseTarget,
  write: () => Promise<string>,
): Promise<DeckResult> {
  const { folderId, sessionId } = await addToCourse(target, async (file) => {
    const sessionId = await write();
    await file(sessionId);
    return { sessionId };
  });
  const cards = await generateArtifact(sessionId, 'flashcards').then(
    ({ artifact }) => ({ cardCount: artifact.items.length }),
    (error) => {
      console.error(`[studyMaterial] flashcard generation failed: ${error}`);
      return { cardCount: 0, failure: messageOf(error) };
    },
  );
  void generateRestOfLens(sessionId);
  return { folderId, sessionId, ...cards };
}

const NOT_FOR_MATERIAL = ['flashcards', 'tasks', 'decisions', 'mentions'];

/** Never fails. The windows hear of each thing that is there. */
export async function generateRestOfLens(sessionId: string): Promise<void> {
  const lens = await getLens(STUDENT_LENS_ID);
  const steps = lens?.artifactTypeIds ?? ['summary', 'key_concepts'];
  for (const step of steps.filter((id) => !NOT_FOR_MATERIAL.includes(id))) {
    try {
      await generateStep(step, sessionId);
      emitEvent('sessions:changed', { sessionId });
    } catch (error) {
      if (codeOf(error) === 'cancelled') return; // the session was deleted
      console.error(`[studyMaterial] ${step} generation failed: ${error}`);
    }
  }
}
