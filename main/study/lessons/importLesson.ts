import { randomBytes } from 'node:crypto';
import { copyFile, mkdir, readFile, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { platform } from '../../../platform';
import type { LessonImportResult } from '../../../shared/contracts/sharing';
import { codeOf, failure } from '../../../shared/failures';
import { messageOf } from '../../../shared/messageOf';
import { parseSessionFile } from '../../../shared/sessionFiles';
import { atomicWriteFile } from '../../core/files';
import { mapInParallel } from '../../core/sharedWork';
import {
  extractZipTo,
  isSafeZipPath,
  readZipEntries,
  ZipPathError,
  ZipSizeError,
} from '../../core/zipReader';
import { indexSession } from '../../search/reconcile';
import { readVisibleItems } from '../../store/artifacts';
import { readFolders } from '../../store/folders';
import { now, readJson } from '../../store/foundations';
import { getLens } from '../../store/lenses';
import { ExtractionsFile, PRIMARY_EXTRACTION_ID } from '../../store/readings';
import { buildTimeline } from '../../store/timeline';
import {
  addToCourse,
  type CourseTarget,
  createStudySession,
  STUDENT_LENS_ID,
} from '../material/studySessions';
import { describeExisting, findDuplicate, LESSON_ORIGIN_FILE, type LessonOrigin } from './origin';
import {
  collectLessonFiles,
  isAllowedLessonPath,
  LESSON_DIR,
  LESSON_FORMAT,
  LESSON_MANIFEST,
  LESSON_VERSION,
  type LessonFile,
  LessonManifest,
} from './package';

const FILES_AT_ONCE = 16;
const LONGEST_MANIFEST = 4 * 1024 * 1024;
/**
 * No lecture and no deck of cards comes near these. Of a package that was made to do harm, a few
 * kilobytes become texts that take all the memory, and with it end a recording.
 */
const MOST_TEXT_BYTES = 64 * 1024 * 1024;
const MOST_VALUES = 1_000_000;

export interface ImportOptions extends CourseTarget {
  /** Makes a further copy of a lesson that is there already. */
  force?: boolean;
}

/** Takes a package, an unpacked one, or the folder of a session. */
export async function importLesson(
  path: string,
  options: ImportOptions = {},
): Promise<LessonImportResult> {
  const found = await stat(path);
  if (found.isDirectory()) return importLessonFolder(path, options);
  // From a pipe nothing may ever come.
  if (!found.isFile()) throw failure('not_a_lesson', 'not a file');
  return importLessonFile(path, options);
}

// ---- From a package

/** Nothing reaches the sessions before every file is what the manifest says. */
export async function importLessonFile(
  filePath: string,
  options: ImportOptions = {},
): Promise<LessonImportResult> {
  const manifest = await readManifest(filePath);
  const wanted = wantedEntries(manifest);
  const name = `brivana-import-${randomBytes(6).toString('hex')}`;
  const folder = join(platform.app.tempPath(), name);
  try {
    await mkdir(folder);
    await unpack(filePath, folder, manifest, wanted);
    const context = { manifest, importedFrom: 'file' } as const;
    return await importSessionDir(join(folder, LESSON_DIR), context, options);
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

async function readManifest(filePath: string): Promise<LessonManifest> {
  const entries = await readZipEntries(filePath, new Set([LESSON_MANIFEST]), {
    maxBytes: LONGEST_MANIFEST,
  }).catch((error) => {
    throw packageFailure(error, 'not_a_lesson');
  });
  const bytes = entries.get(LESSON_MANIFEST);
  if (!bytes) throw failure('not_a_lesson', 'no manifest.json');
  let content: Partial<Record<keyof LessonManifest, unknown>> | null;
  try {
    content = JSON.parse(bytes.toString('utf8'));
  } catch {
    throw failure('not_a_lesson', 'manifest is not JSON');
  }
  if (content?.format !== LESSON_FORMAT) throw failure('not_a_lesson', 'unknown format');
  // Before anything else, since the rest may look different by then.
  const { version } = content;
  if (typeof version === 'number' && version > LESSON_VERSION)
    throw failure('unsupported_version', String(version));
  const manifest = LessonManifest.safeParse(content);
  if (manifest.success) return manifest.data;
  throw failure('bad_manifest', `${manifest.error.issues.length} issue(s)`);
}

/** What else is listed may be of use to other versions. */
function wantedEntries({ files }: LessonManifest): Set<string> {
  const within = `${LESSON_DIR}/`;
  const unsafe = files.find(({ path }) => !isSafeZipPath(path) || !path.startsWith(within));
  if (unsafe) throw failure('unsafe_path', unsafe.path);
  const wanted = new Set(
    files.map(({ path }) => path).filter((path) => isAllowedLessonPath(path.slice(within.length))),
  );
  if (!wanted.has(`${within}session.json`))
    throw failure('not_a_lesson', 'manifest lists no session.json');
  return wanted;
}

async function unpack(
  filePath: string,
  folder: string,
  { files }: LessonManifest,
  wanted: Set<string>,
): Promise<void> {
  const expectedBytes = new Map(files.map(({ path, bytes }) => [path, bytes]));
  const { extracted, skipped } = await extractZipTo(filePath, folder, wanted, {
    expectedBytes,
  }).catch((error) => {
    throw packageFailure(error, 'bad_hash');
  });
  const unlisted = skipped.find((name) => name !== LESSON_MANIFEST && !expectedBytes.has(name));
  if (unlisted) throw failure('bad_manifest', `entry not in manifest: ${unlisted}`);
  for (const { path, bytes, sha256 } of files) {
    if (!wanted.has(path)) continue;
    const found = extracted.get(path);
    if (!found) throw failure('bad_manifest', `missing entry: ${path}`);
    if (found.bytes !== bytes || found.sha256 !== sha256) throw failure('bad_hash', path);
  }
}

/** A full disk says nothing about the package. */
function packageFailure(error: unknown, otherwise: 'not_a_lesson' | 'bad_hash'): unknown {
  if (error instanceof ZipPathError) return failure('unsafe_path', error.entryName);
  if (error instanceof ZipSizeError) return failure('bad_hash', error.entryName);
  return codeOf(error) ? error : failure(otherwise, messageOf(error));
}

// ---- From a folder

async function importLessonFolder(
  folder: string,
  options: ImportOptions,
): Promise<LessonImportResult> {
  const importedFrom = 'folder';
  if (await isFile(join(folder, 'session.json')))
    return importSessionDir(folder, { importedFrom }, options);
  const lesson = join(folder, LESSON_DIR);
  if (!(await isFile(join(lesson, 'session.json'))))
    throw failure('not_a_lesson', 'no session.json');
  const read = await readJson(join(folder, LESSON_MANIFEST), LessonManifest);
  const manifest = read.state === 'ok' ? read.value : undefined;
  return importSessionDir(lesson, { manifest, importedFrom }, options);
}

function isFile(path: string): Promise<boolean> {
  return stat(path).then(
    (found) => found.isFile(),
    () => false,
  );
}

// ---- A session of one's own

interface ImportContext {
  manifest?: LessonManifest;
  importedFrom: LessonOrigin['importedFrom'];
}

/** It gets an id of its own, so that no session is ever replaced. */
async function importSessionDir(
  source: string,
  { manifest, importedFrom }: ImportContext,
  { force = false, ...target }: ImportOptions,
): Promise<LessonImportResult> {
  const files = await collectLessonFiles(source);
  const record = files.find(({ rel }) => rel === 'session.json');
  if (!record) throw failure('not_a_lesson', 'no session.json');
  const texts = files.filter(({ rel }) => /\.(json|md)$/.test(rel));
  if (texts.reduce((sum, { bytes }) => sum + bytes, 0) > MOST_TEXT_BYTES)
    throw failure('bad_manifest', 'too much text');
  const session = await readRecord(record);
  const { id: sourceSessionId, title } = session;
  const exportedAt = manifest?.exportedAt;
  const duplicateOf = force ? undefined : await findDuplicate(sourceSessionId, exportedAt);
  if (duplicateOf) return { ...(await describeExisting(duplicateOf)), duplicateOf };

  const { capture, suggestedTitle, favorite, thumbnail, ...kept } = session;
  const hasThumbnail = files.some(({ rel }) => rel === 'thumbnail.jpg');
  const origin: LessonOrigin = {
    sourceSessionId,
    ...(exportedAt && { exportedAt }),
    producedBy: manifest?.producedBy ?? session.producedBy,
    importedAt: now(),
    importedFrom,
  };
  const course = await resolveFolder(target, manifest?.courseName);
  const { sessionId, folderId } = await addToCourse(course, async (file) => {
    const sessionId = await createStudySession(
      { ...kept, ...(hasThumbnail && thumbnail && { thumbnail }) },
      async (folder, id) => {
        const others = files.filter((file) => file !== record);
        await mapInParallel(others, FILES_AT_ONCE, (file) =>
          copyInto(folder, file, { from: sourceSessionId, to: id }),
        );
        await atomicWriteFile(join(folder, LESSON_ORIGIN_FILE), JSON.stringify(origin, null, 2));
      },
    );
    await file(sessionId, true);
    return { sessionId };
  });
  for (const [step, run] of Object.entries({ buildTimeline, indexSession }))
    await run(sessionId).catch((error) => console.error(`[lessonImport] ${step} failed: ${error}`));
  const cards = await readVisibleItems(sessionId, PRIMARY_EXTRACTION_ID, 'flashcards');
  return { sessionId, folderId, title, cardCount: cards.length };
}

async function readRecord({ path }: LessonFile) {
  const text = await readJsonText(path);
  try {
    return parseSessionFile('session.json', text);
  } catch (error) {
    throw failure('not_a_lesson', messageOf(error));
  }
}

/** Where nobody has chosen a course, the lesson goes to one of the name that it had with its sender. */
async function resolveFolder(target: CourseTarget, hint = ''): Promise<CourseTarget> {
  if (target.folderId || target.courseName?.trim()) return target;
  const name = hint.trim();
  const { folders } = await readFolders();
  const course = folders.find(
    (folder) =>
      folder.kind === 'manual' &&
      folder.space === 'study' &&
      folder.name.trim().toLowerCase() === name.toLowerCase(),
  );
  return course ? { folderId: course.id } : { courseName: name };
}

async function copyInto(
  folder: string,
  { rel, path }: LessonFile,
  ids: { from: string; to: string },
): Promise<void> {
  const destination = join(folder, rel);
  await mkdir(dirname(destination), { recursive: true });
  if (!rel.endsWith('.json')) return copyFile(path, destination);
  const text = await readJsonText(path);
  let content: unknown;
  try {
    content = ownIds(JSON.parse(text), ids);
  } catch {
    console.warn(`[lessonImport] skipping unparsable ${rel}`);
    return;
  }
  const own = rel === 'extractions.json' ? await withKnownLenses(content) : content;
  if (own) await atomicWriteFile(destination, JSON.stringify(own, null, 2));
}

async function readJsonText(path: string): Promise<string> {
  const text = await readFile(path, 'utf8');
  if (countValues(text) > MOST_VALUES)
    throw failure('bad_manifest', `too many values: ${basename(path)}`);
  return text;
}

/** Of JSON, without making them: each list and record begins with one, and has a comma before the others. */
function countValues(text: string): number {
  let values = 0;
  let isInText = false;
  for (let at = 0; at < text.length; at++) {
    const character = text[at]!;
    if (character === '"') isInText = !isInText;
    else if (isInText) at += character === '\\' ? 1 : 0;
    else if ('[{,'.includes(character)) values++;
  }
  return values;
}

/** Null for what is no list of readings. */
async function withKnownLenses(content: unknown): Promise<ExtractionsFile | null> {
  const { data: file } = ExtractionsFile.safeParse(content);
  if (!file) return null;
  const extractions = await Promise.all(
    file.extractions.map(async (reading) => {
      const isKnown = await getLens(reading.lensId).catch(() => null);
      return isKnown ? reading : { ...reading, lensId: STUDENT_LENS_ID };
    }),
  );
  return { ...file, extractions };
}

/** People, organisations and projects are numbered: here the same number is somebody else. */
const DIRECTORY_LINKS = new Set(['personId', 'organisationId', 'projectId']);

/** The session's own id stands at the top of a file, whatever it was; further down others may be meant. */
function ownIds(value: unknown, ids: { from: string; to: string }, isTop = true): unknown {
  if (Array.isArray(value)) return value.map((item) => ownIds(item, ids, false));
  if (typeof value !== 'object' || value === null) return value;
  const entries = Object.entries(value)
    .filter(([key]) => !DIRECTORY_LINKS.has(key))
    .map(([key, inner]) => {
      const isOwn = key === 'sessionId' && typeof inner === 'string';
      if (isOwn) return [key, isTop || inner === ids.from ? ids.to : inner];
      return [key, ownIds(inner, ids, false)];
    });
  return Object.fromEntries(entries);
}
