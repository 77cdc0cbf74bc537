import { useEffect } from 'react';
import { useLatest } from '../../data/useLatest';
import type { Rating } from './review';

/** Space turns the card, the digits grade it, the arrows lead on. A key without its handler is left alone. */
export function useReviewKeys(handlers: {
  enabled: boolean;
  onFlip: () => void;
  onGrade?: (rating: Rating) => void;
  onPrev?: () => void;
  onNext?: () => void;
}): void {
  const { enabled } = handlers;
  const latest = useLatest(handlers);
  useEffect(() => {
    if (!enabled) return;
    const listen = (event: KeyboardEvent) => {
      const { key, target } = event;
      if (event.metaKey || event.ctrlKey || event.altKey) return;
      if (isTyping(target) || isElsewhere(target)) return;
      const { onFlip, onGrade, onPrev, onNext } = latest.current;
      let act: (() => void) | undefined;
      if (key === ' ' || key === 'Enter') {
        if (!isActivatable(target)) act = onFlip;
      } else if (key >= '1' && key <= '4' && key.length === 1) {
        act = onGrade && (() => onGrade(Number(key) as Rating));
      } else if (key === 'ArrowLeft') act = onPrev;
      else if (key === 'ArrowRight') act = onNext;
      if (!act) return;
      event.preventDefault();
      // A key that is held down means one thing.
      if (!event.repeat) act();
    };
    window.addEventListener('keydown', listen);
    return () => window.removeEventListener('keydown', listen);
  }, [enabled, latest]);
}

/** Sliders and players have keys of their own too, and an open menu has all of them. */
export function isTyping(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement &&
    (target.isContentEditable ||
      target.closest('input, textarea, select, audio, video, [role=menu]') !== null)
  );
}

/** Space and Enter press these by themselves. The card is one too, but turning it is what they are for. */
export function isActivatable(target: EventTarget | null): boolean {
  const control =
    target instanceof Element && target.closest('button, a, [role=button], [role^=menuitem]');
  return control !== null && control !== false && !control.matches('[data-flip-surface=true]');
}

/** In a dialog that has opened over the card. */
function isElsewhere(target: EventTarget | null): boolean {
  const dialog = target instanceof Element && target.closest('[role=dialog]');
  return Boolean(dialog && !dialog.querySelector('[data-flip-surface=true]'));
}
