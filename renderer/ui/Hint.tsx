import {
  cloneElement,
  type HTMLAttributes,
  type ReactElement,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';

type Side = 'top' | 'right' | 'bottom';

const DELAY_MS = 400;
/** From one control to the next, the second hint doesn't keep anybody waiting. */
const WARM_MS = 300;
const GAP = 6;

/** The usual tooltip: a word or two beside a control. Costs a list nothing, since one layer draws them all. */
export function Hint({
  text,
  side = 'bottom',
  children,
}: {
  text: string;
  side?: Side;
  children: ReactElement<HTMLAttributes<HTMLElement>>;
}) {
  return cloneElement(children, { 'data-hint': text, 'data-hint-side': side } as object);
}

interface Shown {
  text: string;
  side: Side;
  owner: HTMLElement;
}

/** Stands once in the window, and shows the hint of what is under the pointer or has the keyboard's focus. */
export function HintLayer() {
  const [shown, setShown] = useState<Shown | null>(null);
  const bubble = useRef<HTMLDivElement>(null);

  useEffect(() => {
    let owner: HTMLElement | null = null;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let warmUntil = 0;
    const pointAt = (next: HTMLElement | null) => {
      if (next === owner) return;
      owner = next;
      clearTimeout(timer);
      setShown((last) => {
        if (last) warmUntil = performance.now() + WARM_MS;
        return null;
      });
      if (!next) return;
      const show = () => {
        const { hint: text = '', hintSide } = next.dataset;
        if (next.isConnected) setShown({ text, side: hintSide as Side, owner: next });
      };
      timer = setTimeout(show, performance.now() < warmUntil ? 0 : DELAY_MS);
    };
    const follow = ({ type, target }: Event) => {
      const element = target instanceof Element ? target : null;
      if (type === 'focusin' && !element?.matches(':focus-visible')) return;
      pointAt(element?.closest<HTMLElement>('[data-hint]') ?? null);
    };
    const hide = () => pointAt(null);
    const stop = new AbortController();
    const { signal } = stop;
    for (const type of ['pointerover', 'focusin'])
      document.addEventListener(type, follow, { signal });
    for (const type of ['pointerdown', 'keydown', 'focusout', 'scroll']) {
      document.addEventListener(type, hide, { signal, capture: true, passive: true });
    }
    document.documentElement.addEventListener('pointerleave', hide, { signal });
    return () => {
      stop.abort();
      clearTimeout(timer);
    };
  }, []);

  useLayoutEffect(() => {
    if (!shown || !bubble.current) return;
    const { x, y } = placeOf(shown, bubble.current);
    bubble.current.style.translate = `${x}px ${y}px`;
  }, [shown]);

  if (!shown) return null;
  return createPortal(
    <div
      data-slot="tooltip-content"
      className="hint"
      data-side={shown.side}
      ref={bubble}
      aria-hidden
    >
      {shown.text}
    </div>,
    document.body,
  );
}

/** Beside its owner, on the other side where there is no room, and always inside the window. */
function placeOf({ owner, side }: Shown, bubble: HTMLElement): { x: number; y: number } {
  const at = owner.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = bubble;
  const within = (value: number, room: number) => Math.max(GAP, Math.min(value, room - GAP));
  if (side === 'right' && at.right + GAP + width < innerWidth) {
    return {
      x: at.right + GAP,
      y: within(at.top + (at.height - height) / 2, innerHeight - height),
    };
  }
  const above = at.top - GAP - height;
  const below = at.bottom + GAP;
  const goesAbove = side === 'top' ? above > 0 : below + height > innerHeight;
  return {
    x: within(at.left + (at.width - width) / 2, innerWidth - width),
    y: goesAbove ? above : below,
  };
}
