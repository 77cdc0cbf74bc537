import { type PointerEvent, useState } from 'react';
import { cn } from '../ui/cn';
import styles from './Resizer.module.css';

/** A line between two panes that is dragged, or moved with the arrow keys. */
export function Resizer({
  orientation,
  label,
  value,
  min,
  max,
  onMove,
  onEnd,
  onStep,
}: {
  orientation: 'vertical' | 'horizontal';
  label: string;
  value: number;
  min: number;
  max: number;
  onMove: (event: PointerEvent) => void;
  onEnd?: (event: PointerEvent) => void;
  /** One arrow key further (1) or back (-1). */
  onStep: (direction: 1 | -1) => void;
}) {
  const [dragging, setDragging] = useState(false);
  const [back, further] =
    orientation === 'vertical' ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown'];
  return (
    // biome-ignore lint/a11y/useSemanticElements: a line that can be moved is no <hr>
    <div
      role="separator"
      tabIndex={0}
      aria-orientation={orientation}
      aria-label={label}
      aria-valuenow={value}
      aria-valuemin={min}
      aria-valuemax={max}
      className={cn(styles.resizer, styles[orientation])}
      data-dragging={dragging || undefined}
      onPointerDown={(event) => {
        event.preventDefault();
        event.currentTarget.setPointerCapture(event.pointerId);
        setDragging(true);
      }}
      onPointerMove={(event) => dragging && onMove(event)}
      onPointerUp={(event) => {
        if (dragging) onEnd?.(event);
        setDragging(false);
      }}
      onPointerCancel={() => setDragging(false)}
      onKeyDown={(event) => {
        if (event.key !== back && event.key !== further) return;
        event.preventDefault();
        onStep(event.key === further ? 1 : -1);
      }}
    />
  );
}
