import { useCallback, useEffect, useState, useSyncExternalStore } from 'react';
import { usePlace } from '../data/navigation';
import {
  clampSidebarWidth,
  readSidebarCollapsed,
  readSidebarWidth,
  writeSidebarCollapsed,
  writeSidebarWidth,
} from './sidebarLayout';

/** Too narrow for a sidebar and a page side by side: a small window, or a zoomed one. */
const NARROW = '(max-width: 40rem)';

/**
 * How wide the sidebar is, as the user left it. A narrow window shows it collapsed without storing
 * that; opened there it lies over the page until something is chosen or pressed beside it.
 */
export function useSidebarLayout() {
  const { view } = usePlace();
  const [storedCollapsed, setStoredCollapsed] = useState(readSidebarCollapsed);
  const [width, setWidth] = useState(readSidebarWidth);
  const isNarrow = useSyncExternalStore(subscribeToWidth, () => matchMedia(NARROW).matches);
  const [isOpenOver, setIsOpenOver] = useState(false);
  const isOverPage = isNarrow && isOpenOver;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another view was chosen
  useEffect(() => setIsOpenOver(false), [view, isNarrow]);
  useEffect(() => {
    if (!isOverPage) return;
    const stop = new AbortController();
    const closeBeside = ({ target }: Event) => {
      if (target instanceof Element && target.closest('main, header')) setIsOpenOver(false);
    };
    const closeByKey = ({ key, defaultPrevented }: KeyboardEvent) => {
      if (key === 'Escape' && !defaultPrevented) setIsOpenOver(false);
    };
    document.addEventListener('pointerdown', closeBeside, { signal: stop.signal });
    document.addEventListener('keydown', closeByKey, { signal: stop.signal });
    return () => stop.abort();
  }, [isOverPage]);

  return {
    collapsed: isNarrow ? !isOpenOver : storedCollapsed,
    isOverPage,
    width,
    toggleCollapsed: () => {
      if (isNarrow) return setIsOpenOver(!isOpenOver);
      writeSidebarCollapsed(!storedCollapsed);
      setStoredCollapsed(!storedCollapsed);
    },
    updateWidth: useCallback((wanted: number) => {
      const next = clampSidebarWidth(wanted);
      writeSidebarWidth(next);
      setWidth(next);
    }, []),
  };
}

function subscribeToWidth(listener: () => void): () => void {
  const query = matchMedia(NARROW);
  query.addEventListener('change', listener);
  return () => query.removeEventListener('change', listener);
}
