const listeners = new Set<() => void>();

/** Says "sessions changed: read again what you show", after the main process confirmed a change. */
export const sessionsBus = {
  emit(): void {
    for (const listener of listeners) listener();
  },

  subscribe(listener: () => void): () => void {
    listeners.add(listener);
    return () => {
      listeners.delete(listener);
    };
  },
};
