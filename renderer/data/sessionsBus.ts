import { createStore } from './createStore';

const changed = createStore<{ sessionId?: string }>({});

/** Says "this session changed: read again what you show of it", after the main process confirmed it. */
export const sessionsBus = {
  /** Without an id: anything may have changed. */
  emit(sessionId?: string): void {
    changed.set({ sessionId });
  },

  subscribe(listener: (sessionId?: string) => void): () => void {
    return changed.subscribe(({ sessionId }) => listener(sessionId));
  },
};

/** What loaded data depend on: calls back at each change and returns the way to stop that. */
export type Changes = (readAgain: () => void) => () => void;

export const anySession: Changes = (readAgain) => sessionsBus.subscribe(() => readAgain());

export function oneSession(id: string): Changes {
  return (readAgain) =>
    sessionsBus.subscribe((changedId) => {
      if (changedId === undefined || changedId === id) readAgain();
    });
}

/** For what depends on several things. */
export function anyOf(...changes: Changes[]): Changes {
  return (readAgain) => {
    const stops = changes.map((listen) => listen(readAgain));
    return () => {
      for (const stop of stops) stop();
    };
  };
}

/** For what only its own page changes. */
export const nothing: Changes = () => () => {};
