import { useCallback, useEffect, useRef, useState } from 'react';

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
