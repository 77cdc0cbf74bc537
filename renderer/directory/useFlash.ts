import { useCallback, useEffect, useRef, useState } from 'react';
import type { EntityRef } from './entries';

/** Something that is said for a moment: null again after `ms`. */
export function useFlash<T>(ms: number): [T | null, (said: T) => void] {
  const [said, setSaid] = useState<T | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const say = useCallback(
    (next: T) => {
      clearTimeout(timer.current);
      setSaid(next);
      timer.current = setTimeout(() => setSaid(null), ms);
    },
    [ms],
  );
  return [said, say];
}

const LINKED_MS = 2200;

/** The word that confirms a link, at the record that something was dropped on. */
export function useLinkedText() {
  const [linked, sayLinked] = useFlash<{ target: EntityRef; text: string }>(LINKED_MS);
  const linkedTextOf = ({ kind, id }: EntityRef) =>
    linked?.target.kind === kind && linked.target.id === id ? linked.text : null;
  return { linkedTextOf, sayLinked };
}
