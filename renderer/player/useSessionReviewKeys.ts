import { type RefObject, useEffect, useRef } from 'react';
import type { MediaClock } from './useMediaClock';

const STEP_SEC = 5;
const BIG_STEP_SEC = 15;

/** Space plays and pauses, the arrows go back and on, while the player has the focus or the whole screen. */
export function useSessionReviewKeys(
  clock: MediaClock,
  player: RefObject<HTMLElement | null>,
  isFullscreen: boolean,
): void {
  const onKey = useRef<(event: KeyboardEvent) => void>(() => {});
  onKey.current = (event) => {
    const { key, target, shiftKey } = event;
    if (event.metaKey || event.ctrlKey || event.altKey || isTyping(target)) return;
    if (!isFullscreen && !player.current?.contains(document.activeElement)) return;
    if (key === ' ' && !isActivatable(target)) {
      event.preventDefault();
      clock.toggle();
    } else if (key === 'ArrowLeft' || key === 'ArrowRight') {
      event.preventDefault();
      const step = shiftKey ? BIG_STEP_SEC : STEP_SEC;
      clock.seek(clock.now() + (key === 'ArrowRight' ? step : -step));
    }
  };
  useEffect(() => {
    const listen = (event: KeyboardEvent) => onKey.current(event);
    window.addEventListener('keydown', listen);
    return () => window.removeEventListener('keydown', listen);
  }, []);
}

export function isTyping(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement &&
    (target.matches('input, textarea, select') || target.isContentEditable)
  );
}

/** Space presses these by itself. */
function isActivatable(target: EventTarget | null): boolean {
  return (
    target instanceof Element &&
    target.closest('button, a, summary, [role=button], [role^=menuitem], [role=slider]') !== null
  );
}
