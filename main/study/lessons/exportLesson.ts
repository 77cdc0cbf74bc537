import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { BUILD } from '../../../shared/build';
import type { Session } from '../../../shared/session';
import { breathe } from '../../core/sharedWork';
import { writeZipFile } from '../../core/zipWriter';
import { GenericArtifact } from '../../store/artifacts';
import { homeFolder } from '../../store/folderMembers';
import { readFolders } from '../../store/folders';
import { now, readJson, sessionDir } from '../../store/foundations';
import { readSession } from '../../store/sessions';
import { cardTypeIds } from '../studyCards';
import {
  collectLessonFiles,
  LESSON_DIR,
  LESSON_FORMAT,
  LESSON_MANIFEST,
  LESSON_VERSION,
  type LessonFile,
  LessonManifest,
  type LessonManifestFile,
} from './package';

/** Writes a session as one file for another user. */
export async function exportLesson(
  sessionId: string,
  destPath: string,
): Promise<{ path: string; bytes: number; fileCount: number }> {
  const session = await readSession(sessionId);
  const { folders } = await readFolders().catch(() => ({ folders: [] }));
  const courseName = homeFolder(folders, sessionId)?.name;
  const cardFiles = (await cardTypeIds()).map((id) => `${id}.json`);
  const files = await collectLessonFiles(sessionDir(sessionId));
  const packed: LessonManifestFile[] = [];
  // Each file is read when its turn comes, and listed as it was packed.
  const entries = files.map((file) => ({
    name: `${LESSON_DIR}/${file.rel}`,
    mtime: file.mtime,
    data: async () => {
      const data = await contentOf(file, cardFiles);
      const path = `${LESSON_DIR}/${file.rel}`;
      packed.push({ path, bytes: data.length, sha256: await sha256Hex(data) });
      return data;
    },
  }));
  const manifest = {
    name: LESSON_MANIFEST,
    data: () => Buffer.from(JSON.stringify(buildManifest(session, courseName, packed), null, 2)),
  };
  const { bytes } = await writeZipFile(destPath, [...entries, manifest]);
  return { path: destPath, bytes, fileCount: files.length };
}

/** Without what the user has noted on the cards, which is a reminder for themselves. */
async function contentOf({ rel, path }: LessonFile, cardFiles: string[]): Promise<Buffer> {
  if (cardFiles.includes(basename(rel))) {
    const cards = await readJson(path, GenericArtifact);
    if (cards.state === 'ok') {
      const items = cards.value.items.map(({ fields: { note, ...fields }, ...item }) => ({
        ...item,
        fields,
      }));
      return Buffer.from(JSON.stringify({ ...cards.value, items }, null, 2));
    }
  }
  return readFile(path);
}

function buildManifest(
  { id, title, language, startedAt }: Session,
  courseName: string | undefined,
  files: LessonManifestFile[],
): LessonManifest {
  const has = (rel: string) => files.some(({ path }) => path === `${LESSON_DIR}/${rel}`);
  return LessonManifest.parse({
    format: LESSON_FORMAT,
    version: LESSON_VERSION,
    producedBy: `orbelo@${BUILD.version}`,
    exportedAt: now(),
    sessionId: id,
    title,
    ...(language && { language }),
    startedAt,
    ...(courseName && { courseName }),
    includes: { audio: has('audio/lesson.m4a'), pdf: has('source.pdf') },
    files,
  });
}

const HASHED_AT_ONCE = 1024 * 1024;

/** A book takes a while, in which others get through. */
async function sha256Hex(data: Uint8Array): Promise<string> {
  const hash = createHash('sha256');
  for (let at = 0; at < data.length; at += HASHED_AT_ONCE) {
    hash.update(data.subarray(at, at + HASHED_AT_ONCE));
    await breathe();
  }
  return hash.digest('hex');
}
