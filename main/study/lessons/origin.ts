import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import type { LessonImportResult } from '../../../shared/contracts/sharing';
import { mapInParallel } from '../../core/sharedWork';
import { readVisibleItems } from '../../store/artifacts';
import { homeFolder } from '../../store/folderMembers';
import { readFolders } from '../../store/folders';
import { readJson, SESSION_ID_RE, sessionDir, sessionsRoot } from '../../store/foundations';
import { PRIMARY_EXTRACTION_ID } from '../../store/readings';
import { UNFINISHED } from '../../store/sessionFolder';
import { readSession } from '../../store/sessions';
import { isStandalone } from '../ownCards';

/** Says of an imported lesson where it comes from, so that the same package is known again. */
export const LESSON_ORIGIN_FILE = 'origin.json';

const LessonOrigin = z.object({
  sourceSessionId: z.string().min(1).max(64),
  exportedAt: z.string().optional(),
  producedBy: z.string().optional(),
  shareId: z.string().optional(),
  senderEmail: z.string().optional(),
  importedAt: z.string(),
  importedFrom: z.enum(['file', 'folder']).optional(),
});
export type LessonOrigin = z.infer<typeof LessonOrigin>;

const FILES_AT_ONCE = 16;

/** The lesson's own session, where it was never away, or what was made of the same package. */
export async function findDuplicate(
  sourceId: string,
  exportedAt: string | undefined,
): Promise<string | undefined> {
  if (SESSION_ID_RE.test(sourceId) && !isStandalone(sourceId)) {
    const own = await readSession(sourceId).catch(() => null);
    if (own) return sourceId;
  }
  const names = await readdir(sessionsRoot()).catch(() => []);
  const ids = names.filter((name) => SESSION_ID_RE.test(name) && !name.startsWith(UNFINISHED));
  const origins = await mapInParallel(ids, FILES_AT_ONCE, readOrigin);
  return ids.find((_, index) => {
    const origin = origins[index];
    return origin?.sourceSessionId === sourceId && origin.exportedAt === exportedAt;
  });
}

/** Recordings of the phone have another file of that name. */
async function readOrigin(sessionId: string): Promise<LessonOrigin | null> {
  const read = await readJson(join(sessionDir(sessionId), LESSON_ORIGIN_FILE), LessonOrigin).catch(
    () => null,
  );
  return read?.state === 'ok' ? read.value : null;
}

export async function describeExisting(
  sessionId: string,
): Promise<Omit<LessonImportResult, 'duplicateOf'>> {
  const [session, { folders }, cards] = await Promise.all([
    readSession(sessionId).catch(() => null),
    readFolders().catch(() => ({ folders: [] })),
    readVisibleItems(sessionId, PRIMARY_EXTRACTION_ID, 'flashcards').catch(() => []),
  ]);
  return {
    sessionId,
    folderId: homeFolder(folders, sessionId)?.id ?? '',
    title: session?.title ?? sessionId,
    cardCount: cards.length,
  };
}
