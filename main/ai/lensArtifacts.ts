import { z } from 'zod';
import type { ArtifactType } from '../../shared/artifactTypes';
import {
  assertArtifactTypeId,
  emptyArtifact,
  GenericArtifact,
  type GenericArtifactItem,
  nextNumberOf,
  readArtifact,
  readVisibleItems,
} from '../store/artifacts';
import { getArtifactType } from '../store/artifactTypes';
import { changeJson, emptyWhenMissing } from '../store/foundations';
import {
  artifactPath,
  ensureExtractionDir,
  PRIMARY_EXTRACTION_ID,
  touchExtraction,
} from '../store/readings';
import { priorCaseContext } from './priorCase';
import { extractFromWindows, readingContext, transcriptWindows } from './readingContext';
import { replaceDrawn } from './regenerated';
import { ifKnown, type LlmCallMeta, logAiTiming, normaliseSourceIds } from './structuredOutput';

/** What some types are asked with besides the transcript; null when there is nothing to compare. */
const CONTEXT_VARS: Record<
  string,
  (sessionId: string, extractionId: string) => Promise<Record<string, string> | null>
> = { case_developments: priorCaseContext, concept_relations: knownTerms };

/** Links are shown on the terms that they name, which the model would write in another way. */
async function knownTerms(sessionId: string, extractionId: string): Promise<{ terms: string }> {
  const topics = await readVisibleItems(sessionId, extractionId, 'topics');
  const concepts = await readVisibleItems(sessionId, extractionId, 'key_concepts');
  const names = [...topics, ...concepts].flatMap(({ fields }) => fields.name || fields.term || []);
  return { terms: [...new Set(names)].map((name) => `- ${name}`).join('\n') };
}

/**
 * Has the model draw one kind of item from a session: flashcards, case facts and so on. They replace
 * those from before, but for what the user has added, changed, confirmed or hidden.
 */
export async function generateArtifact(
  sessionId: string,
  artifactTypeId: string,
  outputLanguage?: string,
  extractionId = PRIMARY_EXTRACTION_ID,
): Promise<{ artifact: GenericArtifact; meta: LlmCallMeta }> {
  assertArtifactTypeId(artifactTypeId);
  const type = await getArtifactType(artifactTypeId);
  if (!type) throw new Error(`unknown artifact type: ${artifactTypeId}`);
  const context = await readingContext(sessionId, extractionId, outputLanguage);
  // A damaged file fails now, not after all the model's work.
  await readArtifact(sessionId, artifactTypeId, extractionId);
  const moreVars = await (CONTEXT_VARS[artifactTypeId]?.(sessionId, extractionId) ?? {});
  const keys = type.fields.map(({ key }) => key);
  const windows = moreVars && keys.length > 0 ? transcriptWindows(context.transcript) : [];

  const validIds = new Set(context.transcript.utterances.map(({ id }) => id));
  const drawn: Omit<GenericArtifactItem, 'id'>[] = [];
  let meta: LlmCallMeta = { providerName: 'none', modelUsed: 'none', durationMs: 0 };
  const parts = extractFromWindows(
    context,
    artifactTypeId,
    recordOf(type),
    windows,
    moreVars ?? {},
  );
  for await (const part of parts) {
    for (const { fields, cited } of part.items) {
      const sources = normaliseSourceIds(cited, validIds);
      drawn.push({ fields, ...(sources.length > 0 && { sources }), reviewed: false });
    }
    meta = part.meta;
  }

  const empty = () => emptyArtifact(sessionId, artifactTypeId, extractionId);
  // One link of a map begins where another one does, and a case can have two hearings.
  const knownBy = artifactTypeId === 'concept_relations' ? keys : [...keys.slice(0, 1), 'date'];
  await ensureExtractionDir(sessionId, extractionId);
  const path = artifactPath(sessionId, extractionId, `${artifactTypeId}.json`);
  const artifact = await changeJson(path, GenericArtifact, emptyWhenMissing(empty), (before) => ({
    ...empty(),
    nextNumber: nextNumberOf(before),
    items: replaceDrawn(before.items, drawn, {
      idPrefix: 'a',
      nextNumber: before.nextNumber,
      isUsers: ({ added, dismissed, reviewed, fields }) =>
        added || dismissed || reviewed || (fields.note && !keys.includes('note')),
      nameOf: ({ fields }) =>
        fields[keys[0]!] ? JSON.stringify(knownBy.map((key) => fields[key]?.toLowerCase())) : null,
    }),
  }));
  touchExtraction(sessionId, extractionId).catch(() => {});
  logAiTiming(sessionId, artifactTypeId, meta);
  return { artifact, meta };
}

/** An answer says at least one thing of what the type asks for. */
function recordOf({ fields }: ArtifactType) {
  const text = z.string().max(4096).optional();
  const members: Record<string, z.ZodType<string | undefined>> = Object.fromEntries(
    fields.map(({ key }) => [key, key === 'date' ? ifKnown(4096) : text]),
  );
  return z
    .object({ ...members, sources: z.array(z.string()) })
    .transform(({ sources, ...given }) => {
      const said = Object.entries(given).filter(([, value]) => value);
      return { fields: Object.fromEntries(said) as Record<string, string>, cited: sources };
    })
    .refine((item) => Object.keys(item.fields).length > 0);
}
