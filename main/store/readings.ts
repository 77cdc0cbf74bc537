import { access, mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { ExtractionIdWire } from '../../shared/records';
import { isMissing } from '../core/files';
import { getSettings } from '../core/settings';
import { lensConfigForSession } from './folderMembers';
import {
  changeJson,
  cut,
  emptyWhenMissing,
  isSameList,
  mustExist,
  now,
  readJson,
  sessionDir,
} from './foundations';
import { readSession } from './sessions';

// A session can be read through several lenses. Each time is a reading, an "extraction" in files.

export const ExtractionMeta = z.object({
  id: ExtractionIdWire,
  lensId: z.string().min(1).max(64),
  label: z.string().max(128).optional(),
  // Only when somebody chose it.
  outputLanguage: z.string().max(16).optional(),
  createdAt: z.string(),
  updatedAt: z.string(),
});
export type ExtractionMeta = z.infer<typeof ExtractionMeta>;

export const ExtractionsFile = z.object({
  schemaVersion: z.literal(1),
  extractions: z.array(ExtractionMeta),
});
export type ExtractionsFile = z.infer<typeof ExtractionsFile>;

// ---- Where a reading's files lie

export const PRIMARY_EXTRACTION_ID = 'primary';

export function isPrimary(extractionId: string): boolean {
  return extractionId === PRIMARY_EXTRACTION_ID;
}

/** The primary reading's files lie in the session's folder itself. */
export function extractionDir(sessionId: string, extractionId: string): string {
  const folder = sessionDir(sessionId);
  if (!ExtractionIdWire.safeParse(extractionId).success) {
    throw new Error(`invalid extractionId: ${extractionId}`);
  }
  return isPrimary(extractionId) ? folder : join(folder, 'extractions', extractionId);
}

export function artifactPath(sessionId: string, extractionId: string, filename: string): string {
  return join(extractionDir(sessionId, extractionId), filename);
}

/** Fails when the reading or its session is gone: what a model still writes must not bring it back. */
export async function ensureExtractionDir(sessionId: string, extractionId: string): Promise<void> {
  const folder = extractionDir(sessionId, extractionId);
  if (isPrimary(extractionId)) return;
  await access(sessionDir(sessionId));
  const extractions = await listExtractions(sessionId);
  if (!extractions.some(({ id }) => id === extractionId)) throw unknownExtraction(extractionId);
  await mkdir(folder, { recursive: true });
}

// ---- The list of readings

/** The primary one first, which every session has. A damaged list is an error, and stays. */
export async function listExtractions(sessionId: string): Promise<ExtractionMeta[]> {
  const read = await readJson(listPath(sessionId), ExtractionsFile);
  if (read.state === 'invalid') return mustExist('invalid', read.reason);
  const extractions = read.state === 'ok' ? read.value.extractions : [];
  const cutOff = await neverWritten(sessionId, extractions);
  if (hasPrimary(extractions) && cutOff.size === 0) return extractions;
  return changeExtractions(sessionId, (all) => all.filter(({ id }) => !cutOff.has(id)));
}

/** The program ended before a model had written anything of them. */
async function neverWritten(
  sessionId: string,
  extractions: ExtractionMeta[],
): Promise<Set<string>> {
  const ids = new Set<string>();
  for (const { id, createdAt } of extractions) {
    if (isPrimary(id) || Date.parse(createdAt) >= performance.timeOrigin) continue;
    const isGone = await access(extractionDir(sessionId, id)).then(() => false, isMissing);
    if (isGone) ids.add(id);
  }
  return ids;
}

export async function createExtraction(
  sessionId: string,
  lensId: string,
  label = '',
): Promise<ExtractionMeta> {
  const extractions = await changeExtractions(sessionId, (extractions) => {
    const taken = new Set(extractions.map(({ id }) => id));
    const trimmed = cut(label.trim(), 128);
    return [
      ...extractions,
      {
        id: extractionIdFor(lensId, Date.now(), taken),
        lensId,
        ...(trimmed && { label: trimmed }),
        createdAt: now(),
        updatedAt: now(),
      },
    ];
  });
  return extractions.at(-1)!;
}

/** Such as "student-mjv5k2ab": what the lens is called, and when. */
export function extractionIdFor(lensId: string, nowMs: number, taken: ReadonlySet<string>): string {
  const letters = lensId
    .toLowerCase()
    .replace(/[^a-z0-9_-]/g, '')
    .replace(/^[_-]+/, '');
  const id = `${letters.slice(0, 48) || 'lens'}-${nowMs.toString(36)}`;
  for (let number = 0; ; number++) {
    const numbered = number === 0 ? id : `${id}-${number}`;
    if (!taken.has(numbered)) return numbered;
  }
}

export async function setExtractionLens(
  sessionId: string,
  extractionId: string,
  lensId: string,
): Promise<ExtractionMeta> {
  const changed = await changeExtraction(sessionId, extractionId, {
    lensId,
    updatedAt: now(),
  });
  if (!changed) throw unknownExtraction(extractionId);
  return changed;
}

export async function deleteExtraction(sessionId: string, extractionId: string): Promise<void> {
  extractionDir(sessionId, extractionId); // refuses a bad id
  if (isPrimary(extractionId)) throw new Error('cannot delete the primary extraction');
  await changeExtractions(sessionId, (extractions) =>
    extractions.filter(({ id }) => id !== extractionId),
  );
  await removeFiles(sessionId, extractionId);
}

async function removeFiles(sessionId: string, extractionId: string): Promise<void> {
  if (isPrimary(extractionId)) return; // they are the session's own
  // Something may still be written into it: then once more.
  await rm(extractionDir(sessionId, extractionId), { recursive: true, force: true, maxRetries: 5 });
}

/** Comes after every change of something in the reading. */
export async function touchExtraction(sessionId: string, extractionId: string): Promise<void> {
  const changed = await changeExtraction(sessionId, extractionId, { updatedAt: now() });
  // Deleted while the change was being written, which may have made its folder anew.
  if (!changed) await removeFiles(sessionId, extractionId);
}

export async function lensIdForExtraction(
  sessionId: string,
  extractionId: string,
): Promise<string> {
  const extractions = await listExtractions(sessionId);
  return extractions.find(({ id }) => id === extractionId)?.lensId ?? 'meetings';
}

/** The language to write a reading in. One that is chosen now is remembered for the next time. */
export async function rememberExtractionLanguage(
  sessionId: string,
  extractionId: string,
  explicit?: string,
): Promise<string | undefined> {
  const extractions = await listExtractions(sessionId);
  const stored = extractions.find(({ id }) => id === extractionId)?.outputLanguage;
  const chosen = chosenLanguage(explicit);
  if (chosen && chosen !== stored) {
    await changeExtraction(sessionId, extractionId, { outputLanguage: chosen });
  }
  return chosen ?? stored;
}

export async function extractionOutputLanguage(
  sessionId: string,
  extractionId: string,
  explicit?: string,
): Promise<string | undefined> {
  const chosen = chosenLanguage(explicit);
  if (chosen) return chosen;
  const extractions = await listExtractions(sessionId).catch(() => []);
  return extractions.find(({ id }) => id === extractionId)?.outputLanguage;
}

function chosenLanguage(explicit: string | undefined): string | undefined {
  return explicit && explicit !== 'auto' ? explicit : undefined;
}

async function changeExtraction(
  sessionId: string,
  extractionId: string,
  changes: Partial<ExtractionMeta>,
): Promise<ExtractionMeta | undefined> {
  const extractions = await changeExtractions(sessionId, (extractions) =>
    extractions.map((one) => (one.id === extractionId ? { ...one, ...changes } : one)),
  );
  return extractions.find(({ id }) => id === extractionId);
}

async function changeExtractions(
  sessionId: string,
  change: (extractions: ExtractionMeta[]) => ExtractionMeta[],
): Promise<ExtractionMeta[]> {
  const none = emptyWhenMissing((): ExtractionsFile => ({ schemaVersion: 1, extractions: [] }));
  const file = await changeJson(listPath(sessionId), ExtractionsFile, none, async (file) => {
    const { extractions } = file;
    const all = hasPrimary(extractions)
      ? extractions
      : [await primaryExtraction(sessionId), ...extractions];
    const changed = change(all);
    return isSameList(extractions, changed) ? undefined : { ...file, extractions: changed };
  });
  return file.extractions;
}

function hasPrimary(extractions: ExtractionMeta[]): boolean {
  return extractions.some(({ id }) => isPrimary(id));
}

async function primaryExtraction(sessionId: string): Promise<ExtractionMeta> {
  const lensId = await firstLensOf(sessionId);
  return { id: PRIMARY_EXTRACTION_ID, lensId, createdAt: now(), updatedAt: now() };
}

async function firstLensOf(sessionId: string): Promise<string> {
  const { defaultLensId } = await lensConfigForSession(sessionId);
  if (defaultLensId) return defaultLensId;
  const { recordingDefaultLensId } = await getSettings();
  if (recordingDefaultLensId) return recordingDefaultLensId;
  const space = await readSession(sessionId).then(
    (session) => session.space,
    () => 'business',
  );
  return { study: 'student', legal: 'legal' }[space] ?? 'meetings';
}

function unknownExtraction(extractionId: string): Error {
  return new Error(`unknown extraction: ${extractionId}`);
}

function listPath(sessionId: string): string {
  return join(sessionDir(sessionId), 'extractions.json');
}
