import type { LensWire } from '../../shared/records';

/** Part of a reading, but nothing that anybody chooses. */
const UNPICKABLE: ReadonlySet<string> = new Set(['mentions']);

/** What a preset can be made of: the types of its base first, then the others. */
export function pickableTypes(base: string[], registry: string[]): string[] {
  return [...new Set([...base, ...registry])].filter((id) => !UNPICKABLE.has(id));
}

export function toggleType(selected: string[], id: string): string[] {
  return selected.includes(id) ? selected.filter((one) => one !== id) : [...selected, id];
}

/** The order in which they are made and shown: as the base has them, then as they were chosen. */
export function inOrder(selected: string[], base: string[]): string[] {
  const own = selected.filter((id) => !base.includes(id));
  return [...base.filter((id) => selected.includes(id)), ...own];
}

export function typesOf(lensId: string, lenses: LensWire[]): string[] {
  return lenses.find(({ id }) => id === lensId)?.artifactTypeIds ?? [];
}
