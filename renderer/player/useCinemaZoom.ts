import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { useLatest } from '../data/useLatest';
import { isTyping } from './useSessionReviewKeys';

const MOST = 6;
const KEY_STEP = 1.25;
const WHEEL_STEP = 1.2;
/** Less than this is a click. */
const DRAG_PX = 3;

const WHOLE = { zoom: 1, x: 0, y: 0 };

/** Enlarges the picture on a stage and moves it about. `picture` names it: another one is whole again. */
export function useCinemaZoom(picture: string | null) {
  const [stage, setStage] = useState<HTMLElement | null>(null);
  const [state, setState] = useState(WHOLE);
  const drag = useRef({ x: 0, y: 0, from: WHOLE, hasMoved: false });
  const [isDragging, setIsDragging] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each picture begins whole
  useEffect(() => setState(WHOLE), [picture]);

  const zoomBy = (factor: number) =>
    setState((state) => ({ ...state, zoom: Math.min(MOST, Math.max(1, state.zoom * factor)) }));
  const reset = () => setState(WHOLE);

  const onKey = useLatest((event: KeyboardEvent) => {
    const { key, target } = event;
    const isHere = stage?.closest('[role=dialog]')?.contains(document.activeElement);
    if (!isHere || isWriting(target)) return;
    if (key === '+' || key === '=') zoomBy(KEY_STEP);
    else if (key === '-' || key === '_') zoomBy(1 / KEY_STEP);
    else if (key === '0') reset();
    else return;
    event.preventDefault(); // the window stays as it is
  });
  useEffect(() => {
    const listen = (event: KeyboardEvent) => onKey.current(event);
    window.addEventListener('keydown', listen);
    return () => window.removeEventListener('keydown', listen);
  }, [onKey]);

  useEffect(() => {
    if (!stage) return;
    const zoomByWheel = (event: WheelEvent) => {
      if (!event.ctrlKey && !event.metaKey) return;
      event.preventDefault(); // the window stays as it is
      const factor = event.deltaY < 0 ? WHEEL_STEP : 1 / WHEEL_STEP;
      setState((state) => ({ ...state, zoom: Math.min(MOST, Math.max(1, state.zoom * factor)) }));
    };
    // React listens to the wheel in a way that can't keep the browser from acting on it.
    stage.addEventListener('wheel', zoomByWheel, { passive: false });
    return () => stage.removeEventListener('wheel', zoomByWheel);
  }, [stage]);

  const shown = withinStage(state, stage);
  return {
    zoom: state.zoom,
    isDragging,
    transform: `translate(${shown.x}px, ${shown.y}px) scale(${state.zoom})`,
    zoomIn: () => zoomBy(KEY_STEP),
    zoomOut: () => zoomBy(1 / KEY_STEP),
    reset,
    /** The press that ends now has moved the picture: it is no click on it. */
    hasMoved: () => drag.current.hasMoved,
    stage: {
      ref: setStage,
      onPointerDown({ target, pointerId, clientX: x, clientY: y, button }: PointerEvent) {
        drag.current = { x, y, from: shown, hasMoved: false };
        if (state.zoom === 1 || button !== 0) return;
        (target as Element).setPointerCapture(pointerId);
        setIsDragging(true);
      },
      onPointerMove({ clientX, clientY }: PointerEvent) {
        if (!isDragging) return;
        const { x, y, from } = drag.current;
        const by = { x: clientX - x, y: clientY - y };
        drag.current.hasMoved ||= Math.hypot(by.x, by.y) > DRAG_PX;
        setState((state) => ({ ...state, x: from.x + by.x, y: from.y + by.y }));
      },
      onPointerUp: () => setIsDragging(false),
      onPointerCancel: () => setIsDragging(false),
    },
  };
}

/** No further than to the edge of the picture. */
function withinStage({ zoom, x, y }: typeof WHOLE, stage: HTMLElement | null): typeof WHOLE {
  const within = (value: number, length = 0) => {
    const most = ((zoom - 1) * length) / 2;
    return Math.min(most, Math.max(-most, value));
  };
  return { zoom, x: within(x, stage?.clientWidth), y: within(y, stage?.clientHeight) };
}

function isWriting(target: EventTarget | null): boolean {
  return isTyping(target) && !(target as Element).matches('select, [type=checkbox]');
}
