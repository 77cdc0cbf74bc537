import { useEffect, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChannelInput } from '../../../shared/contracts';
import type { EnrichedRelationWire, RelationTypeWire } from '../../../shared/records';
import type { EntityKind } from '../../../shared/relations';
import { invoke } from '../../data/bridge';
import { createStore, useStore } from '../../data/createStore';
import { shownWord } from '../../data/relationWords';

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
  const stored = useStore(known) ?? NONE;
  const { language } = useTranslation().i18n;
  // biome-ignore lint/correctness/useExhaustiveDependencies: their words follow the language
  const types = useMemo(() => stored.map(shownType), [stored, language]);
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

/** A built-in type in the window's language, as far as the user hasn't reworded it. */
export function shownType(type: RelationTypeWire): RelationTypeWire {
  return type.builtin ? reworded(type, shownWord) : type;
}

type Texts = ChannelInput<'relationTypes:update'>;

/** Passes every text of a type on to `word`. */
export function reworded<T extends Texts>(type: T, word: (text: string) => string): T {
  const { name, forwardVerb, inverseVerb, description, properties } = type;
  const change = (text: string | undefined) => text && word(text);
  return {
    ...type,
    name: change(name),
    forwardVerb: change(forwardVerb),
    inverseVerb: change(inverseVerb),
    description: change(description),
    properties: properties?.map(({ label, placeholder, ...field }) => ({
      ...field,
      label: word(label),
      ...(placeholder && { placeholder: word(placeholder) }),
    })),
  };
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
