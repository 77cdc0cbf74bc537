import { z } from 'zod';
import { ArtifactTypeId } from '../../shared/artifactTypes';
import { Id } from '../../shared/session';
import { parseJson } from '../../shared/sessionFiles';
import { readText } from '../core/files';
import { changeJson, emptyWhenMissing, largestNumber, readJson } from './foundations';
import {
  artifactPath,
  ensureExtractionDir,
  PRIMARY_EXTRACTION_ID,
  touchExtraction,
} from './readings';

export const GENERIC_ARTIFACT_SCHEMA_VERSION = 1;

export const GenericArtifactItem = z.object({
  id: Id,
  // By the keys of the artifact type's fields; one without a value is absent.
  fields: z.record(z.string(), z.string()),
  sources: z.array(z.string()).optional(),
  reviewed: z.boolean(),
  // Hidden, but kept.
  dismissed: z.boolean().optional(),
  // The user has written or changed it, so a new generation keeps it.
  added: z.boolean().optional(),
});
export type GenericArtifactItem = z.infer<typeof GenericArtifactItem>;

/** `<artifactTypeId>.json` in the folder of a reading. */
export const GenericArtifact = z.object({
  schemaVersion: z.literal(GENERIC_ARTIFACT_SCHEMA_VERSION),
  sessionId: Id,
  extractionId: Id,
  artifactTypeId: Id,
  items: z.array(GenericArtifactItem),
  // Those below it are taken, also when their items are gone: cards are rated by their numbers.
  nextNumber: z.int().nonnegative().optional(),
});
export type GenericArtifact = z.infer<typeof GenericArtifact>;

/** Files of a session folder that mean something else; a type of that name would replace them. */
const RESERVED_IDS = new Set([
  'session',
  'transcript',
  'tasks',
  'decisions',
  'mentions',
  'timeline',
  'extractions',
  'document',
  'youtube',
  'origin',
]);

/** Comes before every write of an artifact file. */
export function assertArtifactTypeId(artifactTypeId: string): void {
  if (!ArtifactTypeId.safeParse(artifactTypeId).success || RESERVED_IDS.has(artifactTypeId)) {
    throw new Error('invalid artifactTypeId');
  }
}

/** Null when the reading has no such artifact. */
export async function readArtifact(
  sessionId: string,
  artifactTypeId: string,
  extractionId = PRIMARY_EXTRACTION_ID,
): Promise<GenericArtifact | null> {
  const file = `${artifactTypeId}.json`;
  const text = await readText(pathOf(sessionId, artifactTypeId, extractionId));
  return text === null ? null : parseJson(file, GenericArtifact, text);
}

/** The items that are not dismissed; none when the file is missing or invalid. */
export async function readVisibleItems(
  sessionId: string,
  extractionId: string,
  artifactTypeId: string,
): Promise<GenericArtifactItem[]> {
  const read = await readJson(pathOf(sessionId, artifactTypeId, extractionId), GenericArtifact);
  return read.state === 'ok' ? read.value.items.filter((item) => !item.dismissed) : [];
}

export async function appendArtifactItem(
  sessionId: string,
  artifactTypeId: string,
  extractionId: string,
  fields: Record<string, string>,
  sources: string[] = [],
): Promise<{ itemId: string }> {
  assertArtifactTypeId(artifactTypeId);
  const { items } = await changeJson(
    pathOf(sessionId, artifactTypeId, extractionId),
    GenericArtifact,
    emptyWhenMissing(() => emptyArtifact(sessionId, artifactTypeId, extractionId)),
    async (artifact) => {
      await ensureExtractionDir(sessionId, extractionId);
      const item = {
        id: `a${nextNumberOf(artifact)}`,
        fields,
        ...(sources.length > 0 && { sources }),
        reviewed: false,
        added: true,
      };
      return { ...artifact, items: [...artifact.items, item] };
    },
  );
  touchExtraction(sessionId, extractionId).catch(() => {});
  return { itemId: items.at(-1)!.id };
}

/** The number of the next new item, which no other item ever had. */
export function nextNumberOf({ items, nextNumber = 0 }: GenericArtifact): number {
  const ids = items.map(({ id }) => id);
  return Math.max(nextNumber, largestNumber('a', ids) + 1);
}

export interface ArtifactItemPatch {
  /** An empty text removes the field. */
  fields?: Record<string, string>;
  reviewed?: boolean;
  dismissed?: boolean;
}

/** False when there is no such item. */
export async function updateArtifactItem(
  sessionId: string,
  artifactTypeId: string,
  extractionId: string,
  itemId: string,
  patch: ArtifactItemPatch,
): Promise<boolean> {
  assertArtifactTypeId(artifactTypeId);
  let found = false;
  await changeJson(
    pathOf(sessionId, artifactTypeId, extractionId),
    GenericArtifact,
    emptyWhenMissing(() => emptyArtifact(sessionId, artifactTypeId, extractionId)),
    (artifact) => {
      found = artifact.items.some(({ id }) => id === itemId);
      if (!found) return undefined;
      const items = artifact.items.map((item) =>
        item.id === itemId ? patched(item, patch) : item,
      );
      return { ...artifact, items };
    },
  );
  if (found) touchExtraction(sessionId, extractionId).catch(() => {});
  return found;
}

function patched(item: GenericArtifactItem, patch: ArtifactItemPatch): GenericArtifactItem {
  const fields = Object.entries({ ...item.fields, ...patch.fields }).filter(
    ([, text]) => text !== '',
  );
  return {
    ...item,
    fields: Object.fromEntries(fields),
    ...(patch.fields && { added: true }),
    ...(patch.reviewed !== undefined && { reviewed: patch.reviewed }),
    ...(patch.dismissed !== undefined && { dismissed: patch.dismissed }),
  };
}

export function emptyArtifact(
  sessionId: string,
  artifactTypeId: string,
  extractionId: string,
): GenericArtifact {
  return {
    schemaVersion: GENERIC_ARTIFACT_SCHEMA_VERSION,
    sessionId,
    extractionId,
    artifactTypeId,
    items: [],
  };
}

function pathOf(sessionId: string, artifactTypeId: string, extractionId: string): string {
  if (!ArtifactTypeId.safeParse(artifactTypeId).success) throw new Error('invalid artifactTypeId');
  return artifactPath(sessionId, extractionId, `${artifactTypeId}.json`);
}
