import { readFile } from 'node:fs/promises';
import type { z } from 'zod';
import { failure } from '../../shared/failures';
import {
  Decision,
  Decisions,
  serializeSessionFile,
  TaskItem,
  Tasks,
} from '../../shared/sessionFiles';
import { atomicWriteFile } from '../core/files';
import { assertSessionId, readJson } from '../store/foundations';
import { statOf } from '../store/keptFiles';
import { artifactPath, PRIMARY_EXTRACTION_ID } from '../store/readings';
import { languageName } from './outputLanguage';
import { llmExtractArray } from './structuredOutput';
import { readSummary } from './summary';
import { readDecisions, readTasks } from './tasksAndDecisions';
import { aiWorker, type Subject } from './worker';

// A reading in another language. Each translation is kept beside its document, as in
// `summary.nb.md`, and stands for it until the document changes.

export async function translateSummary(
  sessionId: string,
  targetLanguage: string,
  extractionId = PRIMARY_EXTRACTION_ID,
): Promise<{ text: string; cached: boolean }> {
  const files = filesOf(sessionId, extractionId, 'summary', 'md', targetLanguage);
  const { value: text, cached } = await translated(files, {
    readKept: async () => (await readFile(files.translation, 'utf8')).trim() || null,
    translate: async () => {
      const content = await readSummary(sessionId, extractionId);
      if (!content?.trim()) throw new Error('no summary to translate');
      const name = languageName(targetLanguage);
      const answer = await aiWorker.call(
        'worker:llmChat',
        {
          system: `You are a translator. Translate the following meeting notes into ${name}.
Keep the Markdown structure exactly: headings, bullets, bold, numbers, names and dates.
Translate only the natural-language text.
Output only the translated Markdown, without preamble or code fences.`,
          messages: [{ role: 'user', content }],
          maxOutputTokens: 4096,
          temperature: 0.2,
          cloud: { taskId: 'translate:summary', vars: { name, content } },
        },
        { about: { sessionId, extractionId } },
      );
      const text = answer.text.trim();
      if (!text) throw failure('llm-failed', 'the language model returned an empty translation');
      return text;
    },
    serialize: (text) => text,
  });
  return { text, cached };
}

export function translateTasks(
  sessionId: string,
  targetLanguage: string,
  extractionId = PRIMARY_EXTRACTION_ID,
): Promise<{ items: TaskItem[]; cached: boolean }> {
  return translateList<TaskItem, Tasks>(targetLanguage, {
    about: { sessionId, extractionId },
    files: filesOf(sessionId, extractionId, 'tasks', 'json', targetLanguage),
    schema: Tasks,
    read: () => readTasks(sessionId, extractionId),
    missing: 'no tasks to translate',
    texts: TASK_TEXTS,
    serialize: (tasks) => serializeSessionFile('tasks.json', tasks),
  });
}

export function translateDecisions(
  sessionId: string,
  targetLanguage: string,
  extractionId = PRIMARY_EXTRACTION_ID,
): Promise<{ items: Decision[]; cached: boolean }> {
  return translateList<Decision, Decisions>(targetLanguage, {
    about: { sessionId, extractionId },
    files: filesOf(sessionId, extractionId, 'decisions', 'json', targetLanguage),
    schema: Decisions,
    read: () => readDecisions(sessionId, extractionId),
    missing: 'no decisions to translate',
    texts: DECISION_TEXTS,
    serialize: (decisions) => serializeSessionFile('decisions.json', decisions),
  });
}

/** What is translated of an item, besides its id. */
type Texts<I> = z.ZodObject & z.ZodType<Partial<I> & { id: string }>;
const TASK_TEXTS = TaskItem.pick({ id: true, title: true, assignee: true, notes: true }).partial({
  title: true,
});
const DECISION_TEXTS = Decision.pick({ id: true, text: true, rationale: true }).partial({
  text: true,
});

async function translateList<I extends { id: string }, D extends { items: I[] }>(
  targetLanguage: string,
  list: {
    about: Subject;
    files: Files;
    schema: z.ZodType<D>;
    read: () => Promise<D | null>;
    missing: string;
    texts: Texts<I>;
    serialize: (document: D) => string;
  },
): Promise<{ items: I[]; cached: boolean }> {
  const { value, cached } = await translated<D>(list.files, {
    readKept: async () => {
      const kept = await readJson(list.files.translation, list.schema);
      return kept.state === 'ok' ? kept.value : null;
    },
    translate: async () => {
      const document = await list.read();
      if (!document) throw new Error(list.missing);
      const items = await translateItemFields(document.items, list, targetLanguage);
      return { ...document, items };
    },
    serialize: list.serialize,
  });
  return { items: value.items, cached };
}

/** A long list may take several answers. What the model leaves out stays as it is. */
async function translateItemFields<I extends { id: string }>(
  items: I[],
  { texts, about }: { texts: Texts<I>; about: Subject },
  targetLanguage: string,
): Promise<I[]> {
  const name = languageName(targetLanguage);
  const translated = new Map<string, Partial<I>>();
  for (let left = items; left.length > 0; ) {
    const content = JSON.stringify(left, Object.keys(texts.shape));
    const answer = await llmExtractArray({
      system: `You are a translator. Translate the text field values in this JSON array into ${name}.
Return only a JSON array of the same length and order. Each object keeps its "id" unchanged and has the same field keys, with translated values.
Add, drop, reorder or merge no items. No prose, no code fences.`,
      userPrompt: content,
      record: texts,
      about,
      cloud: { taskId: 'translate:items', vars: { name, content } },
    });
    for (const row of answer.items) translated.set(row.id, row);
    const missing = left.filter(({ id }) => !translated.has(id));
    if (missing.length === items.length) throw failure('llm-failed', 'nothing was translated');
    if (missing.length === left.length) break;
    left = missing;
  }
  return items.map((item) => ({ ...item, ...translated.get(item.id) }));
}

// ---- Kept translations

interface Files {
  document: string;
  translation: string;
}

function filesOf(
  sessionId: string,
  extractionId: string,
  name: string,
  extension: string,
  targetLanguage: string,
): Files {
  assertSessionId(sessionId);
  const suffix = targetLanguage.toLowerCase().replace(/[^a-z-]/g, '');
  if (!suffix) throw new Error('invalid target language');
  return {
    document: artifactPath(sessionId, extractionId, `${name}.${extension}`),
    translation: artifactPath(sessionId, extractionId, `${name}.${suffix}.${extension}`),
  };
}

/** An empty or unreadable translation counts as none. */
async function translated<T>(
  { document, translation }: Files,
  {
    readKept,
    translate,
    serialize,
  }: {
    readKept: () => Promise<T | null>;
    translate: () => Promise<T>;
    serialize: (value: T) => string;
  },
): Promise<{ value: T; cached: boolean }> {
  const changedMs = (await statOf(document))?.mtimeMs;
  const translatedMs = (await statOf(translation))?.mtimeMs;
  // A file's time is only good to some milliseconds, so the same time may mean a newer document.
  if (changedMs && translatedMs && translatedMs > changedMs) {
    const kept = await readKept();
    if (kept !== null) return { value: kept, cached: true };
  }
  const value = await translate();
  const text = serialize(value);
  // The document may have changed while the model was at work.
  if ((await statOf(document))?.mtimeMs === changedMs) await atomicWriteFile(translation, text);
  return { value, cached: false };
}
