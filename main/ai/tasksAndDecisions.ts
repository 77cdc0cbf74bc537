import { readFile } from 'node:fs/promises';
import { z } from 'zod';
import {
  type Decision,
  Decisions,
  parseSessionFile,
  type SessionFile,
  type TaskItem,
  Tasks,
} from '../../shared/sessionFiles';
import { isMissing } from '../core/files';
import { changeJson, emptyWhenMissing } from '../store/foundations';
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
import { replaceDrawn } from './regenerated';
import { ifKnown, type LlmCallMeta, logAiTiming, normaliseSourceIds } from './structuredOutput';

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
interface ListKind<I extends TaskItem | Decision> {
  phase: 'tasks' | 'decisions';
  schema: z.ZodType<{ schemaVersion: 1; sessionId: string; items: I[] }>;
  /** An item as the model gives it. */
  record: z.ZodType<Omit<I, 'id' | 'reviewed'>>;
  rest: Partial<I>;
  idPrefix: string;
  nameOf: (item: Omit<I, 'id'>) => string;
}

const TASKS: ListKind<TaskItem> = {
  phase: 'tasks',
  schema: Tasks,
  record: z.object({
    title: z.string().min(1).max(1024),
    assignee: ifKnown(256),
    deadline: ifKnown(64),
    notes: z.string().max(4096).optional(),
    sources: z.array(z.string()),
  }),
  rest: { reviewed: false, done: false },
  idPrefix: 't',
  nameOf: ({ title }) => title.toLowerCase(),
};

const DECISIONS: ListKind<Decision> = {
  phase: 'decisions',
  schema: Decisions,
  record: z.object({
    text: z.string().min(1).max(2048),
    rationale: z.string().max(4096).optional(),
    sources: z.array(z.string()),
  }),
  rest: { reviewed: false },
  idPrefix: 'd',
  nameOf: ({ text }) => text.toLowerCase(),
};

/** Replaces what the model drew before, and only once every part of the transcript has been read. */
async function generateList<I extends TaskItem | Decision>(
  kind: ListKind<I>,
  sessionId: string,
  outputLanguage: string | undefined,
  extractionId: string,
) {
  const { phase, schema, record, rest, idPrefix, nameOf } = kind;
  const context = await readingContext(sessionId, extractionId, outputLanguage);
  // A damaged list fails now, not after all the model's work.
  await readList(`${phase}.json`, sessionId, extractionId);
  const windows = transcriptWindows(context.transcript);
  const inputChars = windows.reduce((sum, window) => sum + window.length, 0);
  const bucket = await emitExtractEstimate(phase, sessionId, extractionId, inputChars);

  const validIds = new Set(context.transcript.utterances.map(({ id }) => id));
  const drawn: Omit<I, 'id'>[] = [];
  let meta!: LlmCallMeta;
  for await (const part of extractFromWindows(context, phase, record, windows)) {
    for (const item of part.items) {
      const sources = normaliseSourceIds(item.sources, validIds);
      drawn.push({ ...rest, ...item, sources } as Omit<I, 'id'>);
    }
    meta = { ...part.meta, durationMs: part.meta.durationMs + (meta?.durationMs ?? 0) };
  }

  const empty = () => ({ schemaVersion: 1 as const, sessionId, items: [] });
  await ensureExtractionDir(sessionId, extractionId);
  const path = artifactPath(sessionId, extractionId, `${phase}.json`);
  const list = await changeJson(path, schema, emptyWhenMissing(empty), ({ items }) => ({
    ...empty(),
    items: replaceDrawn(items, drawn, { idPrefix, nameOf, isUsers }),
  }));
  if (isPrimary(extractionId)) rebuildTimeline(sessionId);
  touchExtraction(sessionId, extractionId).catch(() => {});
  void recordJobSample(bucket, inputChars, meta.durationMs);
  logAiTiming(sessionId, phase, meta);
  return { list, meta };
}

/** Also one from before such items were marked: those of the model have sources, or no tick. */
function isUsers(item: TaskItem | Decision): boolean {
  const isDone = 'done' in item && item.done;
  return Boolean(item.added || isDone || (item.reviewed && item.sources.length === 0));
}
