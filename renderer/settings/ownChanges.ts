import type { Changes } from '../data/sessionsBus';

/** For what is loaded and changed by one section alone: it is read again whenever `tell` was called. */
export function createOwnChanges(): { tell: () => void; changes: Changes } {
  const listeners = new Set<() => void>();
  return {
    tell: () => {
      for (const listener of listeners) listener();
    },
    changes: (readAgain) => {
      listeners.add(readAgain);
      return () => {
        listeners.delete(readAgain);
      };
    },
  };
}
