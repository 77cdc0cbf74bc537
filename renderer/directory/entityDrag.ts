import { type DragEvent, useState } from 'react';
import { ENTITY_DRAG_MIME } from '../data/dragTypes';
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
 * A place to drop records on: spread `target` on the element, and show while a drag `isOver` it. Of
 * places within each other only the innermost takes it.
 */
export function useEntityDrop(onDrop: (payload: EntityDragPayload, altKey: boolean) => void) {
  const [isOver, setIsOver] = useState(false);
  const accept = (event: DragEvent) => {
    const isMine = !event.defaultPrevented && event.dataTransfer.types.includes(ENTITY_DRAG_MIME);
    setIsOver(isMine);
    if (!isMine) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'link';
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
        const payload = event.defaultPrevented ? null : readEntityDrag(event);
        if (!payload) return;
        event.preventDefault();
        onDrop(payload, event.altKey);
      },
    },
  };
}
