import { isDeepStrictEqual } from 'node:util';
import { now } from './foundations';

interface Entry {
  id: string;
  createdAt: string;
}

/**
 * A registry's built-in entries always come from this version of the program and stand first, so
 * that a better one reaches everybody. Only their time is kept. The user's own entries follow.
 * Answers `stored` itself when that is how it is already.
 */
export function withBuiltIns<E extends Entry>(builtIns: readonly E[], stored: E[]): E[] {
  const createdAt = new Map(stored.map((entry) => [entry.id, entry.createdAt]));
  const ids = new Set(builtIns.map(({ id }) => id));
  const current = [
    ...builtIns.map((entry) => ({ ...entry, createdAt: createdAt.get(entry.id) ?? now() })),
    ...stored.filter(({ id }) => !ids.has(id)),
  ];
  return isDeepStrictEqual(current, stored) ? stored : current;
}
