import { useEffect } from 'react';
import { useLatest } from './useLatest';

/** Calls `save` when the user goes elsewhere or closes the window, so that nothing typed is lost. */
export function useOnLeave(save: () => unknown): void {
  const latest = useLatest(save);
  useEffect(() => {
    const leave = () => void latest.current();
    window.addEventListener('pagehide', leave);
    return () => {
      window.removeEventListener('pagehide', leave);
      leave();
    };
  }, [latest]);
}
