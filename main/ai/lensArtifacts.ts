import {
  assertArtifactTypeId,
  emptyArtifact,
  GenericArtifact,
  type GenericArtifactItem,
} from '../store/artifacts';
import { getArtifactType } from '../store/artifactTypes';
import { changeJson, cut, largestNumber } from '../store/foundations';
import {
  artifactPath,
  ensureExtractionDir,
  PRIMARY_EXTRACTION_ID,
  touchExtraction,
} from '../store/readings';
import { priorCaseContext } from './priorCase';
import { extractFromWindows, readingContext, transcriptWindows } from './readingContext';
import { isRecord, type LlmCallMeta, logAiTiming, normaliseSourceIds } from './structuredOutput';

/** What some types are asked with besides the transcript; null when there is nothing to compare. */
const CONTEXT_VARS: Record<string, (sessionId: string) => Promise<Record<string, string> | null>> =
  { case_developments: priorCaseContext };

/**
 * Has the model draw one kind of item from a session: flashcards, case facts and so on. They replace
 * those from before, but for what the user has added or written a note on.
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
  const moreVars = await (CONTEXT_VARS[artifactTypeId]?.(sessionId) ?? {});
  const windows = moreVars ? transcriptWindows(context.transcript) : [];

  const answers: unknown[] = [];
  let meta: LlmCallMeta = { providerName: 'none', modelUsed: 'none', durationMs: 0 };
  const parts = extractFromWindows(sessionId, context, artifactTypeId, windows, moreVars ?? {});
  for await (const part of parts) {
    answers.push(...part.items);
    meta = part.meta;
  }
  const validIds = new Set(context.transcript.utterances.map(({ id }) => id));
  const keys = type.fields.map(({ key }) => key);
  const drawn = answers.filter(isRecord).map((answer) => readItem(answer, keys, validIds));

  const empty = () => emptyArtifact(sessionId, artifactTypeId, extractionId);
  // One link of a map begins where another one does, so there an item is known by all it says.
  const knownBy = artifactTypeId === 'concept_relations' ? keys : keys.slice(0, 1);
  const isUsers = ({ added, fields }: GenericArtifactItem) =>
    added || (fields.note && !keys.includes('note'));
  await ensureExtractionDir(sessionId, extractionId);
  const path = artifactPath(sessionId, extractionId, `${artifactTypeId}.json`);
  const artifact = await changeJson(path, GenericArtifact, empty, ({ items }) => ({
    ...empty(),
    items: replaceDrawn(items, items.filter(isUsers), drawn, knownBy),
  }));
  touchExtraction(sessionId, extractionId).catch(() => {});
  logAiTiming(sessionId, artifactTypeId, meta);
  return { artifact, meta };
}

type DrawnItem = Pick<GenericArtifactItem, 'fields' | 'sources'>;

function readItem(
  answer: Record<string, unknown>,
  keys: string[],
  validIds: ReadonlySet<string>,
): DrawnItem {
  const fields = keys.flatMap((key) => {
    const value = Number.isFinite(answer[key]) ? String(answer[key]) : answer[key];
    const text = typeof value === 'string' ? cut(value.trim(), 4096) : '';
    return text ? [[key, text]] : [];
  });
  const sources = normaliseSourceIds(answer.sources, validIds);
  return { fields: Object.fromEntries(fields), ...(sources.length > 0 && { sources }) };
}

/** New items never take the number of an old one: what was learnt about a card is kept under its id. */
function replaceDrawn(
  items: GenericArtifactItem[],
  kept: GenericArtifactItem[],
  drawn: DrawnItem[],
  knownBy: string[],
): GenericArtifactItem[] {
  const nameOf = ({ fields }: DrawnItem) =>
    knownBy.some((key) => fields[key])
      ? JSON.stringify(knownBy.map((key) => fields[key]?.toLowerCase()))
      : null;
  const names = new Set(kept.map(nameOf));
  let number = largestNumber(
    'a',
    items.map(({ id }) => id),
  );
  const fresh = drawn.flatMap((item) => {
    const name = nameOf(item);
    if (Object.keys(item.fields).length === 0 || (name !== null && names.has(name))) return [];
    names.add(name);
    return [{ id: `a${++number}`, ...item, reviewed: false }];
  });
  return [...fresh, ...kept];
}
