import { useCallback, useEffect, useRef, useState } from 'react';
import { messageOf } from '../../shared/messageOf';
import { createReader, type Reader } from './reader';
import type { Changes } from './sessionsBus';

export interface Loaded<T> {
  value?: T;
  error?: string;
}

/**
 * Something read from the main process, and read again whenever what it depends on changes: `nothing`,
 * `anySession`, `oneSession(id)` or a subscription of your own. `about` names what it is about: a new
 * one begins empty, and late answers to the old one are dropped. The last value stays until the next is
 * there; a success clears an earlier error. `readAgain` is for what the page changed itself: it resolves
 * when that is shown, or why not.
 */
export function useLoaded<T>(
  about: string,
  load: () => Promise<T>,
  dependsOn: Changes,
): Loaded<T> & { readAgain: () => Promise<void> } {
  const [loaded, setLoaded] = useState<Loaded<T> & { about: string }>({ about });
  const latest = useRef({ load, dependsOn });
  latest.current = { load, dependsOn };
  const reader = useRef<Reader>(null);

  useEffect(() => {
    const show = (next: Loaded<T>) =>
      setLoaded((last) => ({ ...(last.about === about ? last : { about }), ...next }));
    const next = createReader(
      () => latest.current.load(),
      (value) => show({ value, error: undefined }),
      (failure) => show({ error: messageOf(failure) }),
    );
    reader.current = next;
    void next.read();
    const stopListening = latest.current.dependsOn(() => void next.read());
    return () => {
      next.stop();
      stopListening();
    };
  }, [about]);

  const readAgain = useCallback(async () => reader.current?.read(), []);
  return { ...(loaded.about === about && loaded), readAgain };
}
