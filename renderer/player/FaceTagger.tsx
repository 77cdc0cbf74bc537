import { type MouseEvent, type PointerEvent, useEffect, useRef, useState } from 'react';
import { useLatest } from '../data/useLatest';
import { useTheme } from '../data/useTheme';
import { isFocusLost } from '../ui/focus';
import { FaceTaggerMenu } from './FaceTaggerMenu';
import styles from './faceTagger.module.css';
import { cutOut, type FrameElement, placeOf } from './frameElement';
import { type Circle, movedTo, pointAt, resizedTo, type Size } from './taggerGeometry';
import type { Recognised, Tagging } from './useFaceTagging';

/** A circle around a face, to be moved and resized, and beside it the question who this is. */
export function FaceTagger({
  sessionId,
  tagging,
  recognised,
  onCancel,
  onDone,
}: {
  sessionId: string;
  tagging: Tagging;
  recognised: Recognised;
  onCancel: () => void;
  onDone: () => void;
}) {
  const { frame, size } = tagging;
  const { palette } = useTheme();
  const layer = useRef<HTMLDivElement>(null);
  // Whoever has moved the circle knows better than what is recognised later.
  const [adjusted, setAdjusted] = useState<{ of: Tagging; circle: Circle } | null>(null);
  const circle =
    adjusted?.of === tagging
      ? adjusted.circle
      : { ...tagging.circle, r: recognised.radius ?? tagging.circle.r };
  const place = useFollowedPlace(frame);
  useEscapeFirst(layer, onCancel);
  const [before] = useState(() => document.activeElement);
  useEffect(
    () => () => {
      if (isFocusLost() && before instanceof HTMLElement) before.focus({ preventScroll: true });
    },
    [before],
  );
  if (!place) return null;

  const dragged = (
    change: (circle: Circle, to: { x: number; y: number }, size: Size) => Circle,
  ) => ({
    // The name is typed on while the circle is put right.
    onMouseDown: (event: MouseEvent) => event.preventDefault(),
    onPointerDown(event: PointerEvent<HTMLElement>) {
      event.stopPropagation();
      event.currentTarget.setPointerCapture(event.pointerId);
      setAdjusted({ of: tagging, circle });
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      if (!event.currentTarget.hasPointerCapture(event.pointerId)) return;
      event.stopPropagation();
      const to = pointAt(place, event.clientX, event.clientY);
      setAdjusted({ of: tagging, circle: change(circle, to, size) });
    },
  });
  const x = place.left + circle.cx * place.scale;
  const y = place.top + circle.cy * place.scale;
  const r = circle.r * place.scale;
  return (
    <div ref={layer} className={styles.layer} data-theme="dark" data-palette={palette}>
      <div
        className={styles.circle}
        style={{ left: x - r, top: y - r, width: 2 * r, height: 2 * r }}
        {...dragged(movedTo)}
      >
        <i {...dragged(resizedTo)} />
      </div>
      <FaceTaggerMenu
        face={tagging}
        sessionId={sessionId}
        anchor={{ x: x + r, y: y - r }}
        recognisedName={recognised.name}
        getPhoto={() => cutOut(frame, circle)}
        onCancel={onCancel}
        onDone={onDone}
      />
    </div>
  );
}

/** Where the picture lies in the window, also after that was resized or something was scrolled. */
function useFollowedPlace(frame: FrameElement) {
  const [, setVersion] = useState(0);
  useEffect(() => {
    const follow = () => setVersion((version) => version + 1);
    const observer = new ResizeObserver(follow);
    observer.observe(frame);
    window.addEventListener('resize', follow);
    window.addEventListener('scroll', follow, { capture: true, passive: true });
    return () => {
      observer.disconnect();
      window.removeEventListener('resize', follow);
      window.removeEventListener('scroll', follow, { capture: true });
    };
  }, [frame]);
  return placeOf(frame);
}

/** Before anything else in the window hears the key, but not before what has opened above. */
function useEscapeFirst(layer: { current: HTMLElement | null }, onEscape: () => void): void {
  const latest = useLatest(onEscape);
  useEffect(() => {
    const floating = '[role=dialog], [role=menu], [role=listbox]';
    const listen = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      const above = event.target instanceof Element && event.target.closest(floating);
      if (above && !above.contains(layer.current)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      latest.current();
    };
    window.addEventListener('keydown', listen, { capture: true });
    return () => window.removeEventListener('keydown', listen, { capture: true });
  }, [layer, latest]);
}
