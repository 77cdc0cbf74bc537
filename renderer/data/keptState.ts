import { useEffect, useState } from 'react';
import { usePlace } from './navigation';
import type { View } from './views';

const kept = new WeakMap<View, Map<string, unknown>>();

/** State of a page that is there again when the user comes back to it. */
export function useKeptState<T>(name: string, initial: T): [T, (value: T) => void] {
  const { view } = usePlace();
  // The page may stay for a moment after the place has changed.
  const [own] = useState(view);
  const [value, setValue] = useState(() => {
    const earlier = kept.get(own);
    return earlier?.has(name) ? (earlier.get(name) as T) : initial;
  });
  useEffect(() => {
    kept.set(own, new Map(kept.get(own)).set(name, value));
  }, [own, name, value]);
  return [value, setValue];
}
