import { readFile } from 'node:fs/promises';
import type { ZodType } from 'zod';
import {
  type Decision,
  Decisions,
  parseSessionFile,
  type SessionFile,
  type TaskItem,
  Tasks,
} from '../../shared/sessionFiles';
import { isMissing } from '../core/files';
import { changeJson, cut } from '../store/foundations';
import {
  artifactPath,
  ensureExtractionDir,
  isPrimary,
  PRIMARY_EXTRACTION_ID,
  touchExtraction,
} from '../store/readings';
import { rebuildTimeline } from '../store/sessionFolder';
import { emitExtractEstimate, recordJobSample } from './jobTimes';
import { extractFromWindows, readingContext, transcriptWindows } from './readingContext';
import { isRecord, type LlmCallMeta, logAiTiming, normaliseSourceIds } from './structuredOutput';

export async function generateTasks(
  sessionId: string,
  outputLanguage?: string,
  extractionId = PRIMARY_EXTRACTION_ID,
): Promise<{ tasks: Tasks; meta: LlmCallMeta }> {
  const { list, meta } = await generateList(TASKS, sessionId, outputLanguage, extractionId);
  return { tasks: list, meta };
}

export async function generateDecisions(
  sessionId: string,
  outputLanguage?: string,
  extractionId = PRIMARY_EXTRACTION_ID,
): Promise<{ decisions: Decisions; meta: LlmCallMeta }> {
  const { list, meta } = await generateList(DECISIONS, sessionId, outputLanguage, extractionId);
  return { decisions: list, meta };
}

/** Null when there is no list yet. */
export function readTasks(sessionId: string, extractionId?: string): Promise<Tasks | null> {
  return readList('tasks.json', sessionId, extractionId);
}

export function readDecisions(sessionId: string, extractionId?: string): Promise<Decisions | null> {
  return readList('decisions.json', sessionId, extractionId);
}

async function readList<F extends 'tasks.json' | 'decisions.json'>(
  file: F,
  sessionId: string,
  extractionId = PRIMARY_EXTRACTION_ID,
): Promise<SessionFile<F> | null> {
  try {
    const text = await readFile(artifactPath(sessionId, extractionId, file), 'utf8');
    return parseSessionFile(file, text);
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

/** The two lists are made alike. */
interface ListKind<I> {
  phase: 'tasks' | 'decisions';
  schema: ZodType<{ schemaVersion: 1; sessionId: string; items: I[] }>;
  idPrefix: string;
  /** An item's texts and how long they may be. It is known by the first, and nothing without it. */
  texts: Record<string, number>;
  rest: Partial<I>;
}

const TASKS: ListKind<TaskItem> = {
  phase: 'tasks',
  schema: Tasks,
  idPrefix: 't',
  texts: { title: 1024, assignee: 256, deadline: 64, notes: 4096 },
  rest: { reviewed: false, done: false },
};

const DECISIONS: ListKind<Decision> = {
  phase: 'decisions',
  schema: Decisions,
  idPrefix: 'd',
  texts: { text: 2048, rationale: 4096 },
  rest: { reviewed: false },
};

/** Replaces the whole list, and only once every part of the transcript has been read. */
async function generateList<I>(
  kind: ListKind<I>,
  sessionId: string,
  outputLanguage: string | undefined,
  extractionId: string,
) {
  const { phase, schema } = kind;
  const context = await readingContext(sessionId, extractionId, outputLanguage);
  const windows = transcriptWindows(context.transcript);
  const inputChars = windows.reduce((sum, window) => sum + window.length, 0);
  const bucket = await emitExtractEstimate(phase, sessionId, extractionId, inputChars);

  const answers: unknown[] = [];
  let meta!: LlmCallMeta;
  for await (const part of extractFromWindows(sessionId, context, phase, windows)) {
    answers.push(...part.items);
    meta = { ...part.meta, durationMs: part.meta.durationMs + (meta?.durationMs ?? 0) };
  }
  const validIds = new Set(context.transcript.utterances.map(({ id }) => id));
  const items = readItems(kind, answers, validIds);

  const empty = () => ({ schemaVersion: 1 as const, sessionId, items: [] });
  await ensureExtractionDir(sessionId, extractionId);
  const path = artifactPath(sessionId, extractionId, `${phase}.json`);
  const list = await changeJson(path, schema, empty, () => ({ ...empty(), items }));
  if (isPrimary(extractionId)) rebuildTimeline(sessionId);
  touchExtraction(sessionId, extractionId).catch(() => {});
  void recordJobSample(bucket, inputChars, meta.durationMs);
  logAiTiming(sessionId, phase, meta);
  return { list, meta };
}

/** What is named twice, in two parts of a long transcript say, is kept once. */
function readItems<I>(
  { idPrefix, texts, rest }: ListKind<I>,
  answers: unknown[],
  validIds: ReadonlySet<string>,
): I[] {
  const kept = new Map<string, I>();
  for (const answer of answers.filter(isRecord)) {
    const given = Object.entries(texts).map(([member, length]) => {
      const text = answer[member];
      return [member, typeof text === 'string' ? cut(text.trim(), length) : ''] as const;
    });
    const name = given[0]![1].toLowerCase();
    if (!name || kept.has(name)) continue;
    const item = {
      id: `${idPrefix}${kept.size}`,
      ...Object.fromEntries(given.filter(([, text]) => text)),
      sources: normaliseSourceIds(answer.sources, validIds),
      ...rest,
    };
    kept.set(name, item as I); // the schema checks it before it is written
  }
  return [...kept.values()];
}
