import { largestNumber } from '../store/foundations';

/**
 * A list that was drawn anew: the user's own items stay, all others make way. New items never take
 * the number of an old one, under which the user may have learnt, linked or translated something.
 */
export function replaceDrawn<I extends { id: string }>(
  before: I[],
  drawn: Omit<I, 'id'>[],
  {
    idPrefix,
    nextNumber = 0,
    isUsers,
    nameOf,
  }: {
    idPrefix: string;
    /** Where lower numbers were used by items that are gone already. */
    nextNumber?: number;
    isUsers: (item: I) => unknown;
    /** Of two items of one name only the first is kept; null is no name. */
    nameOf: (item: Omit<I, 'id'>) => string | null;
  },
): I[] {
  const kept = before.filter(isUsers);
  const names = new Set(kept.map(nameOf));
  const ids = before.map(({ id }) => id);
  let number = Math.max(nextNumber, largestNumber(idPrefix, ids) + 1);
  const fresh = drawn.filter((item) => {
    const name = nameOf(item);
    if (name !== null && names.has(name)) return false;
    names.add(name);
    return true;
  });
  return [...fresh.map((item) => ({ ...item, id: `${idPrefix}${number++}` }) as I), ...kept];
}
