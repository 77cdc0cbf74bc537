import { useEffect } from 'react';
import type { EnrichedRelationWire, RelationTypeWire } from '../../../shared/records';
import type { EntityKind } from '../../../shared/relations';
import { invoke } from '../../data/bridge';
import { createStore, useStore } from '../../data/createStore';

/** Null until they were read. Every view of the window shows the same list. */
const known = createStore<RelationTypeWire[] | null>(null);
const NONE: RelationTypeWire[] = [];

let isReading = false;

/** Reads them again, for whoever has changed them; all views show the new list at once. */
export async function refreshRelationTypes(): Promise<RelationTypeWire[]> {
  const { relationTypes } = await invoke('relationTypes:list', {});
  known.set(relationTypes);
  return relationTypes;
}

/** Empty until they are there. What failed is tried again by the next view. */
export function useRelationTypes(): { types: RelationTypeWire[] } {
  const types = useStore(known) ?? NONE;
  useEffect(() => {
    if (known.get() || isReading) return;
    isReading = true;
    refreshRelationTypes()
      .catch(() => {})
      .finally(() => {
        isReading = false;
      });
  }, []);
  return { types };
}

/** Those that can link the two kinds, whichever of them comes first. */
export function typesForPair(
  types: RelationTypeWire[],
  one: EntityKind,
  other: EntityKind,
): RelationTypeWire[] {
  return types.filter(
    ({ aKind, bKind }) => (aKind === one && bKind === other) || (aKind === other && bKind === one),
  );
}

/** How a relation reads from where one stands, and from its other end. Of a deleted type only the id is left. */
export function verbsOf(
  { relation, reversed }: Pick<EnrichedRelationWire, 'relation' | 'reversed'>,
  type: RelationTypeWire | undefined,
): { verb: string; inverse?: string } {
  if (!type) return { verb: relation.type };
  const { forwardVerb, inverseVerb } = type;
  return reversed
    ? { verb: inverseVerb, inverse: forwardVerb }
    : { verb: forwardVerb, inverse: inverseVerb };
}
