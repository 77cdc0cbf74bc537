import { type DragEvent, useState } from 'react';
import { ENTITY_DRAG_MIME, SESSION_DRAG_MIME } from '../data/dragTypes';
import type { EntityRef } from './entries';

// Records are linked by dragging one onto the other.

export type EntityDragPayload = EntityRef;

/** For the `onDragStart` of whatever stands for a record. */
export function setEntityDrag(
  { dataTransfer }: Pick<DragEvent, 'dataTransfer'>,
  { kind, id, name }: EntityDragPayload,
): void {
  dataTransfer.setData(ENTITY_DRAG_MIME, JSON.stringify({ kind, id, name }));
  dataTransfer.setData('text/plain', name);
  dataTransfer.effectAllowed = 'link';
}

/** Null when something else was dropped. */
export function readEntityDrag({
  dataTransfer,
}: Pick<DragEvent, 'dataTransfer'>): EntityDragPayload | null {
  try {
    const dropped = JSON.parse(dataTransfer.getData(ENTITY_DRAG_MIME));
    return typeof dropped?.id === 'string' && typeof dropped.kind === 'string' ? dropped : null;
  } catch {
    return null;
  }
}

/** Everything but a record with itself. */
export function canRelate(
  a: Pick<EntityDragPayload, 'kind' | 'id'>,
  b: Pick<EntityDragPayload, 'kind' | 'id'>,
): boolean {
  return a.kind !== b.kind || a.id !== b.id;
}

/**
 * A place to drop records on, or sessions, or both: spread `target` on the element, and show while a drag
 * `isOver` it. Of places within each other only the innermost takes it.
 */
export function useDrop({
  onRecord,
  onSession,
}: {
  onRecord?: (payload: EntityDragPayload, altKey: boolean) => void;
  onSession?: (sessionId: string) => void;
}) {
  const [isOver, setIsOver] = useState(false);
  /** One that the drag allows; the browser refuses a drop with any other. */
  const effectFor = ({ dataTransfer: { types } }: DragEvent) => {
    if (onSession && types.includes(SESSION_DRAG_MIME)) return 'move';
    return onRecord && types.includes(ENTITY_DRAG_MIME) ? 'link' : null;
  };
  const accept = (event: DragEvent) => {
    const effect = event.defaultPrevented ? null : effectFor(event);
    setIsOver(effect !== null);
    if (!effect) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = effect;
  };
  return {
    isOver,
    target: {
      // A pointer that stops at once where it came in is never said to be over it.
      onDragEnter: accept,
      onDragOver: accept,
      onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
        if (!currentTarget.contains(relatedTarget as Node | null)) setIsOver(false);
      },
      onDrop(event: DragEvent) {
        setIsOver(false);
        if (event.defaultPrevented || !effectFor(event)) return;
        event.preventDefault();
        const sessionId = event.dataTransfer.getData(SESSION_DRAG_MIME);
        const record = readEntityDrag(event);
        if (sessionId) onSession?.(sessionId);
        else if (record) onRecord?.(record, event.altKey);
      },
    },
  };
}
