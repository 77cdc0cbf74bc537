import { useEffect, useRef, useState } from 'react';
import { messageOf } from '../../shared/messageOf';
import { createReader } from './reader';
import type { Changes } from './sessionsBus';

export interface Loaded<T> {
  value?: T;
  error?: string;
}

/**
 * Something read from the main process, and read again whenever what it depends on changes: `nothing`,
 * `anySession`, `oneSession(id)` or a subscription of your own. `about` names what it is about: a new
 * one begins empty, and late answers to the old one are dropped. The last value stays until the next is
 * there; a success clears an earlier error.
 */
export function useLoaded<T>(about: string, load: () => Promise<T>, dependsOn: Changes): Loaded<T> {
  const [loaded, setLoaded] = useState<Loaded<T> & { about: string }>({ about });
  const latest = useRef({ load, dependsOn });
  latest.current = { load, dependsOn };

  useEffect(() => {
    const show = (next: Loaded<T>) =>
      setLoaded((last) => ({ ...(last.about === about ? last : { about }), ...next }));
    const reader = createReader(
      () => latest.current.load(),
      (value) => show({ value, error: undefined }),
      (failure) => show({ error: messageOf(failure) }),
    );
    void reader.read();
    const stopListening = latest.current.dependsOn(() => void reader.read());
    return () => {
      reader.stop();
      stopListening();
    };
  }, [about]);

  return loaded.about === about ? loaded : {};
}
