import { useEffect, useRef, useState } from 'react';
import { errorText } from './errors';
import { sessionsBus } from './sessionsBus';

export interface Loaded<T> {
  value?: T;
  error?: string;
}

/**
 * Something read from the main process, and read again whenever sessions change. `about` names what it
 * is about: a new one begins empty, and late answers to the old one are dropped. The last value stays
 * until the next is there; a success clears an earlier error.
 */
export function useLoaded<T>(about: string, load: () => Promise<T>): Loaded<T> {
  const [loaded, setLoaded] = useState<Loaded<T> & { about: string }>({ about });
  const latestLoad = useRef(load);
  latestLoad.current = load;

  useEffect(() => {
    let turns = 0;
    const read = async () => {
      turns += 1;
      const turn = turns;
      let next: Loaded<T>;
      try {
        next = { value: await latestLoad.current(), error: undefined };
      } catch (failure) {
        next = { error: errorText(failure) };
      }
      if (turn !== turns) return;
      setLoaded((last) => ({ ...(last.about === about ? last : { about }), ...next }));
    };
    void read();
    const stopListening = sessionsBus.subscribe(() => void read());
    return () => {
      turns += 1;
      stopListening();
    };
  }, [about]);

  return loaded.about === about ? loaded : {};
}
