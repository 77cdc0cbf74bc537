import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ZodType } from 'zod';
import { platform } from '../../platform';
import { messageOf } from '../../shared/messageOf';
import { parseJson, sessionFiles } from '../../shared/sessionFiles';
import { atomicWriteFile, copyAside, inTurn, isMissing } from '../core/files';
import { breathe } from '../core/sharedWork';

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

/** Each text once, whatever its letter case; the first form stays. */
export function uniqStrings(texts: string[]): string[] {
  const byKey = new Map<string, string>();
  for (const text of texts) {
    if (!byKey.has(text.toLowerCase())) byKey.set(text.toLowerCase(), text);
  }
  return [...byKey.values()];
}

/** Groups values by key. */
export function addTo<K, V>(groups: Map<K, V[]>, key: K, value: V): void {
  const group = groups.get(key);
  if (group) group.push(value);
  else groups.set(key, [value]);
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
