import type { ArtifactType } from '../../shared/artifactTypes';
import { normaliseLabel } from '../../shared/words';
import { SKIPPED_TYPES, type TimedItem } from './folderItems';

const MOST_CONCEPTS = 300;

/** The items of one type that go by the same name. */
export interface Concept {
  /** "<artifactTypeId>:<normalised name>" */
  id: string;
  artifactTypeId: string;
  /** All ways in which it is written, the first one met first. */
  names: string[];
  /** The longest text that any item says about it. */
  detail?: string;
  items: TimedItem[];
}

/** Each item of these names something in its first field, and may explain it in the second. */
export function conceptTypes(types: ArtifactType[]): ArtifactType[] {
  return types.filter(
    ({ id, render, fields }) =>
      render === 'list' && fields.length > 0 && !SKIPPED_TYPES.includes(id),
  );
}

/** In the order in which they are first met. */
export function findConcepts(items: TimedItem[], types: ArtifactType[]): Concept[] {
  const fieldsOf = new Map(types.map(({ id, fields }) => [id, fields.map(({ key }) => key)]));
  const counts = new Map<string, number>();
  const concepts = new Map<string, Concept>();
  for (const one of items) {
    const { artifactTypeId, item } = one;
    const [first, second] = fieldsOf.get(artifactTypeId) ?? [];
    const name = textOf(item.fields, first);
    const label = normaliseLabel(name);
    if (!label) continue;
    const id = `${artifactTypeId}:${label}`;
    let concept = concepts.get(id);
    if (!concept) {
      const count = counts.get(artifactTypeId) ?? 0;
      if (count === MOST_CONCEPTS) continue;
      counts.set(artifactTypeId, count + 1);
      concept = { id, artifactTypeId, names: [], items: [] };
      concepts.set(id, concept);
    }
    if (!concept.names.includes(name)) concept.names.push(name);
    concept.items.push(one);
    concept.detail = longest(concept.detail, textOf(item.fields, second));
  }
  return [...concepts.values()];
}

function textOf(fields: Record<string, string>, key: string | undefined): string {
  return (key && fields[key]?.trim()) || '';
}

/** Undefined when both are empty. */
export function longest(a = '', b = ''): string | undefined {
  return (b.length > a.length ? b : a) || undefined;
}
