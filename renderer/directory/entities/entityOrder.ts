import type { DirectoryAggregate } from '../../../shared/contracts/directory';
import type { DirectoryEntry } from '../entries';

export const ENTITY_ORDERS = ['name', 'recent', 'meetings'] as const;
export type EntityOrder = (typeof ENTITY_ORDERS)[number];

/** By the id of the record. */
export type Figures = Record<string, DirectoryAggregate>;

/** Ties go by name. A record that never came up stands where it was last changed. */
export function inOrder(
  entries: DirectoryEntry[],
  order: EntityOrder,
  figures: Figures,
  byName: (a: DirectoryEntry, b: DirectoryEntry) => number,
): DirectoryEntry[] {
  const rankOf = ({ id, updatedAt = '' }: DirectoryEntry): number => {
    if (order === 'name') return 0;
    if (order === 'meetings') return figures[id]?.meetings ?? 0;
    return Date.parse(figures[id]?.lastActivityAt ?? updatedAt) || 0;
  };
  return entries.toSorted((a, b) => rankOf(b) - rankOf(a) || byName(a, b));
}
