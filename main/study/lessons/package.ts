import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';

/**
 * A lesson package is a zip archive of one session for another user: `lesson/<file>` for each of its
 * files, then a manifest with their sizes and hashes. What may travel is decided by `isAllowedLessonPath`
 * alone, when a package is made and again when one comes from outside.
 */
export const LESSON_FORMAT = 'brivana-lesson';
export const LESSON_VERSION = 1;
export const LESSON_DIR = 'lesson';
export const LESSON_MANIFEST = 'manifest.json';

const LessonManifestFile = z.object({
  // In the archive: "lesson/flashcards.json".
  path: z.string().min(1).max(1024),
  bytes: z.int().nonnegative(),
  sha256: z.string().regex(/^[0-9a-f]{64}$/),
});
export type LessonManifestFile = z.infer<typeof LessonManifestFile>;

export const LessonManifest = z.object({
  format: z.literal(LESSON_FORMAT),
  version: z.int().min(1),
  producedBy: z.string().min(1).max(128),
  exportedAt: z.string().min(1).max(64),
  sessionId: z.string().min(1).max(64),
  title: z.string().max(512),
  language: z.string().max(16).optional(),
  startedAt: z.string().max(64).optional(),
  // A hint for where the lesson could go.
  courseName: z.string().max(128).optional(),
  includes: z.object({ audio: z.boolean(), pdf: z.boolean() }),
  files: z.array(LessonManifestFile).max(10_000),
});
export type LessonManifest = z.infer<typeof LessonManifest>;

// ---- What travels

/** Beside the JSON files, which hold the transcript, the cards and so on. */
const OTHER_FILES = new Set(['summary.md', 'thumbnail.jpg', 'source.pdf']);

/** What the user has learnt and how this computer works is nobody else's business. */
const EXCLUDED_JSON = new Set([
  'review-state.json',
  'quiz-attempts.json',
  'live-state.json',
  'timings.json',
  'origin.json',
  'manifest.json',
]);

/** Translations, which have a further dot, can be made again. */
const ARTIFACT_JSON = /^[a-z][a-z0-9_-]*\.json$/;
const READING_FOLDER = /^extractions\/[a-z0-9][a-z0-9_-]*\/$/;
const MEDIA_FILE = /^anki-media\/(?!\.)[\w.-]{1,120}$/;

/** `rel` is relative to the session's folder, with "/" between folders. */
export function isAllowedLessonPath(rel: string): boolean {
  const folder = rel.slice(0, rel.lastIndexOf('/') + 1);
  const name = rel.slice(folder.length);
  if (folder === '') return OTHER_FILES.has(name) || isAllowedJson(name);
  if (READING_FOLDER.test(folder)) return name === 'summary.md' || isAllowedJson(name);
  return MEDIA_FILE.test(rel);
}

function isAllowedJson(name: string): boolean {
  return ARTIFACT_JSON.test(name) && !EXCLUDED_JSON.has(name);
}

export interface LessonFile {
  rel: string;
  path: string;
  bytes: number;
  mtime: Date;
}

const WALKED_FOLDERS = /^(anki-media|extractions(\/[^/]+)?)$/;

/** What of a session's folder, or of an unpacked lesson's, may travel. Links are not followed. */
export async function collectLessonFiles(folder: string): Promise<LessonFile[]> {
  const files: LessonFile[] = [];
  const walk = async (within: string) => {
    const entries = await readdir(join(folder, within), { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      const rel = within + entry.name;
      const path = join(folder, rel);
      if (entry.isDirectory() && WALKED_FOLDERS.test(rel)) await walk(`${rel}/`);
      else if (entry.isFile() && isAllowedLessonPath(rel)) {
        const { size: bytes, mtime } = await stat(path);
        files.push({ rel, path, bytes, mtime });
      }
    }
  };
  await walk('');
  return files.sort((a, b) => a.rel.localeCompare(b.rel));
}
