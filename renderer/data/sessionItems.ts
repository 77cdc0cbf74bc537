import { useSyncExternalStore } from 'react';
import type { SessionListItem } from '../../shared/records';
import { invoke } from './bridge';
import { sessionsBus } from './sessionsBus';

const NONE: SessionListItem[] = [];

let items: SessionListItem[] | null = null;
let reading = false;
let outdated = false;
let stopListening: (() => void) | null = null;
const listeners = new Set<() => void>();

/** Every session of every space, newest first; null until the first answer. Read once for all who show it. */
export function useLoadedSessionItems(): SessionListItem[] | null {
  return useSyncExternalStore(subscribe, () => items);
}

export function useSessionItems(): SessionListItem[] {
  return useLoadedSessionItems() ?? NONE;
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  if (!stopListening) {
    stopListening = sessionsBus.subscribe(() => void read());
    void read();
  }
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    stopListening?.();
    stopListening = null;
  };
}

/** A change during a read makes one more read, however many changes there were. */
async function read(): Promise<void> {
  outdated = true;
  if (reading) return;
  reading = true;
  try {
    while (outdated) {
      outdated = false;
      items = (await invoke('sessions:list', {})).items;
      for (const listener of listeners) listener();
    }
  } catch {
    // What was shown stays until a later read succeeds.
  } finally {
    reading = false;
  }
}
