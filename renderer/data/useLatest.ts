import { type RefObject, useRef } from 'react';

/** For listeners that stay while what they call changes with every drawing. */
export function useLatest<T>(value: T): RefObject<T> {
  const latest = useRef(value);
  latest.current = value;
  return latest;
}
