import { readFileSync, type Stats, statSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { basename, join, sep } from 'node:path';
import type { ZodType } from 'zod';
import { platform } from '../../platform';
import { messageOf } from '../../shared/messageOf';
import { parseJson, sessionFiles } from '../../shared/sessionFiles';
import { atomicWriteFile, copyAside, inTurn, isMissing } from '../core/files';

// ---- Ids and paths

export const SESSION_ID_RE = /^[\w-]{1,64}$/;

/** Comes before every path that is built from a session id, since ids arrive from the windows. */
export function assertSessionId(sessionId: string): void {
  if (!SESSION_ID_RE.test(sessionId)) throw new Error('invalid sessionId');
}

export function userDataFile(...names: string[]): string {
  return join(platform.app.userDataPath(), ...names);
}

export function sessionsRoot(): string {
  return userDataFile('sessions');
}

export function sessionDir(sessionId: string): string {
  assertSessionId(sessionId);
  return join(sessionsRoot(), sessionId);
}

/** "t4" after "t0", "t3" and a foreign "x9". */
export function nextId(prefix: string, ids: Iterable<string>): string {
  return `${prefix}${largestNumber(prefix, ids) + 1}`;
}

/** -1 when no id is the prefix and digits only. */
export function largestNumber(prefix: string, ids: Iterable<string>): number {
  let largest = -1;
  for (const id of ids) {
    const digits = id.startsWith(prefix) ? id.slice(prefix.length) : '';
    if (/^\d+$/.test(digits)) largest = Math.max(largest, Number(digits));
  }
  return largest;
}

export function now(): string {
  return new Date().toISOString();
}

/** At most `length` UTF-16 code units, without half a surrogate pair at the end. */
export function cut(text: string, length: number): string {
  if (text.length <= length) return text;
  const last = text.charCodeAt(length - 1);
  return text.slice(0, last >= 0xd800 && last <= 0xdbff ? length - 1 : length);
}

// ---- Reading and changing a JSON file

export type JsonRead<T> =
  | { state: 'ok'; value: T }
  | { state: 'missing'; reason: string }
  | { state: 'invalid'; reason: string };

/** Errors other than a missing or an invalid file are raised. */
export async function readJson<T>(path: string, schema: ZodType<T>): Promise<JsonRead<T>> {
  let text: string;
  try {
    text = await readFile(path, 'utf8');
  } catch (error) {
    if (isMissing(error)) return { state: 'missing', reason: messageOf(error) };
    throw error;
  }
  // Of many files read side by side, several can arrive in the same moment.
  await breathe();
  try {
    return { state: 'ok', value: parseJson(basename(path), schema, text) };
  } catch (error) {
    return { state: 'invalid', reason: messageOf(error) };
  }
}

type Change<T> = (value: T) => T | undefined | Promise<T | undefined>;
type Fallback<T> = (state: 'missing' | 'invalid', reason: string) => T | Promise<T>;

/**
 * Reads a JSON file, changes it and writes it back, in turn for the path. `fallback` stands in for a
 * missing or invalid file, or raises. When `change` returns undefined nothing is written.
 * Answers what the file holds afterwards.
 */
export function changeJson<T>(
  path: string,
  schema: ZodType<T>,
  fallback: Fallback<T>,
  change: Change<T>,
): Promise<T> {
  return inTurn(path, async () => {
    const read = await readJson(path, schema);
    const value = read.state === 'ok' ? read.value : await fallback(read.state, read.reason);
    const changed = await change(value);
    if (changed === undefined) return value;
    const checked = checkBeforeWriting(basename(path), schema, changed);
    // A damaged file, or one of a newer version, holds everything its owner had.
    if (read.state === 'invalid') await copyAside(path);
    await atomicWriteFile(path, JSON.stringify(checked, null, 2));
    return checked;
  });
}

/** For a `change` that replaces only the records it touches: true means nothing needs writing. */
export function isSameList<T>(before: readonly T[], after: readonly T[]): boolean {
  return before.length === after.length && after.every((item, index) => item === before[index]);
}

/** A fallback for files that a change needs to find: a missing or invalid one fails and stays. */
export function mustExist(state: 'missing' | 'invalid', reason: string): never {
  throw Object.assign(new Error(reason), state === 'missing' ? { code: 'ENOENT' } : {});
}

/** A fallback for lists in a session folder: only "missing" counts as empty. */
export function emptyWhenMissing<T>(empty: () => T): Fallback<T> {
  return (state, reason) => (state === 'missing' ? empty() : mustExist(state, reason));
}

function checkBeforeWriting<T>(file: string, schema: ZodType<T>, value: T): T {
  const checked = schema.safeParse(value);
  if (checked.success) return dropUndefined(checked.data);
  const { issues } = checked.error;
  if (file in sessionFiles) {
    throw new Error(`${file}: refusing to write invalid value — ${issues.length} issue(s)`);
  }
  throw new Error(`${file}: ${issues.map((issue) => issue.message).join('; ')}`);
}

/** A key set to undefined is how a change removes a field; the file won't have it, so neither does the answer. */
function dropUndefined<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value;
  const record = value as Record<string, unknown>;
  for (const key of Object.keys(record)) {
    if (record[key] === undefined) delete record[key];
    else dropUndefined(record[key]);
  }
  return value;
}

// ---- Sharing work

const runs = new Map<string, { running: Promise<unknown>; next?: Promise<unknown> }>();

/**
 * Runs the task at once when none runs for the key. Calls that come during a run share one further
 * run after it, so every answer is newer than its call and a burst costs two runs.
 */
export function joinNext<T>(key: string, task: () => Promise<T>): Promise<T> {
  const run = runs.get(key);
  if (!run) return startRun(key, task);
  run.next ??= run.running.then(ignore, ignore).then(() => startRun(key, task));
  return run.next as Promise<T>;
}

function startRun<T>(key: string, task: () => Promise<T>): Promise<T> {
  const running = task();
  const run: { running: Promise<unknown>; next?: Promise<unknown> } = { running };
  runs.set(key, run);
  running.then(ignore, ignore).then(() => {
    if (runs.get(key) === run && !run.next) runs.delete(key);
  });
  return running;
}

/** Null when there is nothing at the path, or nothing that can be looked at, such as a link to itself. */
export async function statOf(path: string): Promise<Stats | null> {
  try {
    const direct = () => statSync(path, { throwIfNoEntry: false }) ?? null;
    return await askDisk(direct, () => stat(path));
  } catch {
    return null;
  }
}

const SLOW_MS = 0.5;
let usualMs = 0;

/**
 * What the system has in memory is answered within microseconds, ten times quicker than through the
 * thread pool. A disk that has to turn for it would hold up everything else: as long as the answers are
 * slow, the thread pool asks first. Loops over thousands of paths let others through: see
 * `mapInParallel`.
 */
async function askDisk<T>(direct: () => T, inThreadPool: () => Promise<unknown>): Promise<T> {
  if (usualMs > SLOW_MS) await inThreadPool().catch(ignore);
  const startedMs = performance.now();
  try {
    return direct();
  } finally {
    usualMs += (performance.now() - startedMs - usualMs) / 50;
  }
}

interface Kept {
  mtimeMs: number;
  size: number;
  ino: number;
  value: unknown;
}
const kept = new Map<string, Kept>();
const SMALL_FILE = 64 * 1024;

/**
 * The parsed text of a file, used again while the file stays the same. `parse` belongs to the path:
 * two callers of one path must parse alike. Nobody changes the value, since all share it.
 */
export async function readKept<T>(path: string, parse: (text: string) => T): Promise<T> {
  // Looked at before reading: a file replaced in between is then read again next time.
  const found = await statOf(path);
  const known = kept.get(path);
  if (found && known && isSameFile(known, found)) return known.value as T;
  kept.delete(path);
  const text =
    found && found.size < SMALL_FILE
      ? await askDisk(
          () => readFileSync(path, 'utf8'),
          () => readFile(path),
        )
      : await readFile(path, 'utf8');
  const value = parse(text);
  if (found) kept.set(path, { mtimeMs: found.mtimeMs, size: found.size, ino: found.ino, value });
  return value;
}

/** For a folder that is gone: what was known of its files only takes up memory. */
export function forgetFilesIn(folder: string): void {
  for (const path of kept.keys()) if (path.startsWith(folder + sep)) kept.delete(path);
}

function isSameFile(a: Omit<Kept, 'value'>, b: Omit<Kept, 'value'>): boolean {
  return a.mtimeMs === b.mtimeMs && a.size === b.size && a.ino === b.ino;
}

/**
 * Results in the order of the items, with at most `atMost` of them under way. Other requests get
 * through in between, also when no item has to wait for anything.
 */
export async function mapInParallel<T, R>(
  items: readonly T[],
  atMost: number,
  work: (item: T) => Promise<R>,
): Promise<R[]> {
  const results = new Array<R>(items.length);
  let next = 0;
  const worker = async () => {
    while (next < items.length) {
      await breathe();
      if (next === items.length) return;
      const index = next++;
      results[index] = await work(items[index]!);
    }
  };
  await Promise.all(Array.from({ length: Math.min(atMost, items.length) }, worker));
  return results;
}

const LONGEST_TURN_MS = 8;
let turn: { startedMs: number; over: Promise<void> } | null = null;

/**
 * Awaited once a round in long loops. All such loops together hold up other requests for a few
 * milliseconds, then wait until the event loop has been round.
 */
export function breathe(): Promise<void> | undefined {
  turn ??= { startedMs: performance.now(), over: nextTurn() };
  return performance.now() - turn.startedMs < LONGEST_TURN_MS ? undefined : turn.over;
}

function nextTurn(): Promise<void> {
  return new Promise((resolve) => {
    setImmediate(() => {
      turn = null;
      resolve();
    });
  });
}

/** Groups values by key. */
export function addTo<K, V>(groups: Map<K, V[]>, key: K, value: V): void {
  const group = groups.get(key);
  if (group) group.push(value);
  else groups.set(key, [value]);
}

function ignore(): void {}
