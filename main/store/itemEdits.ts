import { join } from 'node:path';
import type { ZodType } from 'zod';
import {
  type Decision,
  Decisions,
  type TaskItem,
  Tasks,
  Transcript,
} from '../../shared/sessionFiles';
import { atomicWriteFile, inTurn } from '../core/files';
import { changeJson, cut, emptyWhenMissing, mustExist, nextId, sessionDir } from './foundations';
import { rebuildTimeline } from './sessionFolder';
import { assertNotInUse } from './sessionUse';

// What the user corrects in the files of a session's primary reading. Each edit answers the whole
// new document; one that names an unknown task or decision changes nothing.

export async function updateUtterance(
  sessionId: string,
  utteranceId: string,
  text: string,
): Promise<Transcript> {
  return changeJson(fileOf(sessionId, 'transcript.json'), Transcript, mustExist, (transcript) => {
    assertNotInUse(sessionId, 'transcription');
    const { utterances } = transcript;
    if (!utterances.some(({ id }) => id === utteranceId)) {
      throw new Error(`utterance ${utteranceId} not found`);
    }
    return {
      ...transcript,
      utterances: utterances.map((one) => (one.id === utteranceId ? { ...one, text } : one)),
    };
  });
}

// ---- Tasks

export interface TaskPatch {
  title?: string;
  assignee?: string | null;
  deadline?: string | null;
  notes?: string | null;
  reviewed?: boolean;
  done?: boolean;
}

export function updateTask(sessionId: string, taskId: string, patch: TaskPatch): Promise<Tasks> {
  return changeItems('change', TASKS, sessionId, (tasks) =>
    tasks.map((task) => (task.id === taskId ? applyTaskPatch(task, patch) : task)),
  );
}

export function deleteTask(sessionId: string, taskId: string): Promise<Tasks> {
  return changeItems('change', TASKS, sessionId, (tasks) =>
    tasks.filter(({ id }) => id !== taskId),
  );
}

export function addTask(
  sessionId: string,
  init: { title: string; assignee?: string; deadline?: string; notes?: string },
): Promise<Tasks> {
  const added = (tasks: TaskItem[]): TaskItem => ({
    id: nextId(
      't',
      tasks.map(({ id }) => id),
    ),
    title: cut(init.title.trim(), 1024),
    assignee: optional(init.assignee, 256),
    deadline: optional(init.deadline, 64),
    notes: optional(init.notes, 4096),
    sources: [],
    reviewed: true,
    done: false,
    added: true,
  });
  return changeItems('add', TASKS, sessionId, (tasks) => [...tasks, added(tasks)]);
}

export function applyTaskPatch(task: TaskItem, patch: TaskPatch): TaskItem {
  const patched = { ...task, title: cut(patch.title?.trim() ?? '', 1024) || task.title };
  applyOptionalString(patched, 'assignee', patch.assignee, 256);
  applyOptionalString(patched, 'deadline', patch.deadline, 64);
  applyOptionalString(patched, 'notes', patch.notes, 4096);
  if (patch.reviewed !== undefined) patched.reviewed = patch.reviewed;
  if (patch.done !== undefined) patched.done = patch.done;
  if (isRewritten(task, patched)) patched.added = true;
  return patched;
}

// ---- Decisions

export interface DecisionPatch {
  text?: string;
  rationale?: string | null;
  reviewed?: boolean;
}

export function updateDecision(
  sessionId: string,
  decisionId: string,
  patch: DecisionPatch,
): Promise<Decisions> {
  return changeItems('change', DECISIONS, sessionId, (decisions) =>
    decisions.map((one) => (one.id === decisionId ? applyDecisionPatch(one, patch) : one)),
  );
}

export function deleteDecision(sessionId: string, decisionId: string): Promise<Decisions> {
  return changeItems('change', DECISIONS, sessionId, (decisions) =>
    decisions.filter(({ id }) => id !== decisionId),
  );
}

export function addDecision(
  sessionId: string,
  init: { text: string; rationale?: string },
): Promise<Decisions> {
  const added = (decisions: Decision[]): Decision => ({
    id: nextId(
      'd',
      decisions.map(({ id }) => id),
    ),
    text: cut(init.text.trim(), 2048),
    rationale: optional(init.rationale, 4096),
    sources: [],
    reviewed: true,
    added: true,
  });
  return changeItems('add', DECISIONS, sessionId, (all) => [...all, added(all)]);
}

export function applyDecisionPatch(decision: Decision, patch: DecisionPatch): Decision {
  const patched = { ...decision, text: cut(patch.text?.trim() ?? '', 2048) || decision.text };
  applyOptionalString(patched, 'rationale', patch.rationale, 4096);
  if (patch.reviewed !== undefined) patched.reviewed = patch.reviewed;
  if (isRewritten(decision, patched)) patched.added = true;
  return patched;
}

// ---- Summary

/** An empty text is the user's own choice, and leaves an empty file. */
export async function updateSummary(sessionId: string, text: string): Promise<void> {
  const path = fileOf(sessionId, 'summary.md');
  await inTurn(path, () => atomicWriteFile(path, text));
}

/** Ticks alone don't make an item the user's own. */
function isRewritten<I extends TaskItem | Decision>(before: I, after: I): boolean {
  const texts = (item: I) => JSON.stringify({ ...item, reviewed: true, done: true });
  return texts(before) !== texts(after);
}

/** An absent value changes nothing; null or blank removes the field. */
export function applyOptionalString<K extends string>(
  record: { [key in K]?: string },
  key: K,
  value: string | null | undefined,
  maxLength: number,
): void {
  if (value === undefined) return;
  const text = optional(value, maxLength);
  if (text === undefined) delete record[key];
  else record[key] = text;
}

function optional(text: string | null | undefined, maxLength: number): string | undefined {
  return cut(text?.trim() ?? '', maxLength) || undefined;
}

interface ItemList<I> {
  file: 'tasks.json' | 'decisions.json';
  schema: ZodType<{ schemaVersion: 1; sessionId: string; items: I[] }>;
}

const TASKS: ItemList<TaskItem> = { file: 'tasks.json', schema: Tasks };
const DECISIONS: ItemList<Decision> = { file: 'decisions.json', schema: Decisions };

/** `add` starts a missing list. A damaged one is never replaced by a list with a single item. */
async function changeItems<I>(
  kind: 'change' | 'add',
  { file, schema }: ItemList<I>,
  sessionId: string,
  change: (items: I[]) => I[],
) {
  const empty = emptyWhenMissing(() => ({ schemaVersion: 1 as const, sessionId, items: [] }));
  const list = await changeJson(
    fileOf(sessionId, file),
    schema,
    kind === 'add' ? empty : mustExist,
    (list) => ({ ...list, items: change(list.items) }),
  );
  rebuildTimeline(sessionId);
  return list;
}

function fileOf(sessionId: string, name: string): string {
  return join(sessionDir(sessionId), name);
}
