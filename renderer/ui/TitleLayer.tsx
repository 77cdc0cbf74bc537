import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { cn } from './cn';

type Side = 'right' | 'bottom' | 'top';

const DELAY_MS = 400;
/** From one control to the next, the second title doesn't keep anybody waiting. */
const WARM_MS = 300;
const GAP = 6;

interface Shown {
  text: string;
  owner: HTMLElement;
}

/**
 * Stands once in the window, and draws the `title` of whatever is under the pointer or has the keyboard's
 * focus. The browser's own box knows no theme, and never shows for the keyboard. `data-titles="right"` or
 * `"top"` on something around it puts it there in place of below.
 */
export function TitleLayer() {
  const [shown, setShown] = useState<Shown | null>(null);
  const bubble = useRef<HTMLDivElement>(null);
  useEffect(() => followTitles(setShown), []);

  useLayoutEffect(() => {
    if (!shown || !bubble.current) return;
    const { x, y } = placeOf(shown.owner, bubble.current);
    bubble.current.style.translate = `${x}px ${y}px`;
  }, [shown]);

  if (!shown) return null;
  return createPortal(
    <div
      data-slot="tooltip-content"
      className={cn('title-box', !shown.owner.textContent.includes(shown.text) && 'sentence')}
      data-side={sideOf(shown.owner)}
      ref={bubble}
      aria-hidden
    >
      {shown.text}
    </div>,
    document.body,
  );
}

/** Returns the way to stop. */
function followTitles(show: (shown: Shown | null) => void): () => void {
  let owner: HTMLElement | null = null;
  let text: string | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let warmUntil = 0;

  const pointAt = (next: HTMLElement | null) => {
    if (next === owner) return;
    clearTimeout(timer);
    if (owner && text !== null) {
      if (!owner.hasAttribute('title')) owner.title = text;
      warmUntil = performance.now() + WARM_MS;
      text = null;
      show(null);
    }
    owner = next;
    if (next) timer = setTimeout(takeOver, performance.now() < warmUntil ? 0 : DELAY_MS);
  };
  /** While it is shown here, the browser must not find it. */
  const takeOver = () => {
    if (!owner?.isConnected || !owner.title) return;
    text = owner.title;
    owner.removeAttribute('title');
    if (!isReadOn(owner, text)) show({ text, owner });
  };
  const follow = ({ type, target }: Event) => {
    if (!(target instanceof Element)) return;
    if (type === 'focusin' && !target.matches(':focus-visible')) return;
    // That of a frame names it for screen readers; whoever points at it sees what it is.
    const titled = target.closest<HTMLElement>('[title]:not(iframe)');
    const isStillInside = owner?.contains(target) && !(titled && owner.contains(titled));
    if (!isStillInside) pointAt(titled);
  };
  const leave = () => pointAt(null);

  const stop = new AbortController();
  const { signal } = stop;
  const root = document.documentElement;
  for (const type of ['pointerover', 'focusin']) root.addEventListener(type, follow, { signal });
  for (const type of ['pointerdown', 'keydown', 'focusout', 'scroll']) {
    document.addEventListener(type, leave, { signal, capture: true, passive: true });
  }
  root.addEventListener('pointerleave', leave, { signal });
  return () => {
    leave();
    stop.abort();
  };
}

/** Names stand there in full, or end in dots. Only then does the title tell anything new. */
function isReadOn(owner: HTMLElement, text: string): boolean {
  if (owner.textContent.trim() !== text) return false;
  return [owner, ...owner.querySelectorAll('*')].every(
    (part) => part.scrollWidth <= part.clientWidth,
  );
}

function sideOf(owner: HTMLElement): Side {
  const { titles } = owner.closest<HTMLElement>('[data-titles]')?.dataset ?? {};
  return titles === 'right' || titles === 'top' ? titles : 'bottom';
}

/** Beside its owner, on the other side where there is no room, and always inside the window. */
function placeOf(owner: HTMLElement, bubble: HTMLElement): { x: number; y: number } {
  const at = owner.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = bubble;
  const within = (value: number, room: number) => Math.max(GAP, Math.min(value, room - GAP));
  if (sideOf(owner) === 'right' && at.right + GAP + width < innerWidth) {
    const middle = at.top + (at.height - height) / 2;
    return { x: at.right + GAP, y: within(middle, innerHeight - height) };
  }
  const below = at.bottom + GAP;
  const above = at.top - GAP - height;
  const isAbove = sideOf(owner) === 'top' ? above > 0 : below + height >= innerHeight;
  return {
    x: within(at.left + (at.width - width) / 2, innerWidth - width),
    y: isAbove ? above : below,
  };
}
