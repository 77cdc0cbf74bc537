import type { SessionListItem } from '../../shared/records';
import { invoke } from './bridge';
import { useStore } from './createStore';
import { createLoadedStore } from './loadedStore';
import { sessionsBus } from './sessionsBus';

const NONE: SessionListItem[] = [];

/** The sessions to ask for at the next read; null for all. */
let outdated: Set<string> | null = null;

const items = createLoadedStore(load, (readAgain) => {
  outdated = null;
  return sessionsBus.subscribe((sessionId) => {
    if (sessionId === undefined) outdated = null;
    else outdated?.add(sessionId);
    readAgain();
  });
});

/** Every session of every space, newest first; null until the first answer. */
export function useLoadedSessionItems(): SessionListItem[] | null {
  return useStore(items);
}

export function useSessionItems(): SessionListItem[] {
  return useLoadedSessionItems() ?? NONE;
}

/** As the list knows it at this moment, for what happens beside a page. */
export function titleOfSession(id: string): string | null {
  return items.get()?.find(({ session }) => session.id === id)?.session.title ?? null;
}

async function load(): Promise<SessionListItem[]> {
  const known = items.get();
  const changed = known && outdated;
  outdated = new Set();
  try {
    if (changed) return withChanged(known, await Promise.all([...changed].map(readItem)));
  } catch {
    // Deleted, or not to be read: the whole list knows.
  }
  try {
    return (await invoke('sessions:list', {})).items;
  } catch (failure) {
    outdated = null;
    throw failure;
  }
}

function readItem(sessionId: string): Promise<SessionListItem> {
  return invoke('sessions:get', { sessionId });
}

/** The list with these in their places, new ones included. */
export function withChanged(
  known: SessionListItem[],
  changed: SessionListItem[],
): SessionListItem[] {
  const ids = new Set(changed.map((item) => item.session.id));
  return [...known.filter((item) => !ids.has(item.session.id)), ...changed].sort(
    (a, b) => Date.parse(b.session.startedAt) - Date.parse(a.session.startedAt),
  );
}
