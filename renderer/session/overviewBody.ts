/** What every reading may have, with files and places of their own. */
const BUILTIN_ARTIFACTS = new Set(['summary', 'tasks', 'decisions', 'mentions']);

/** They are drawn as the edges of a map. */
const GRAPH_ONLY_ARTIFACTS = new Set(['concept_relations']);

export type OverviewKind = 'legal' | 'study' | 'meetings';

/** The overview that suits a reading, by what its lens asks for. */
export function overviewBodyFor(artifactTypeIds: string[] | null): OverviewKind {
  if (artifactTypeIds?.includes('case_facts')) return 'legal';
  return artifactTypeIds?.includes('flashcards') ? 'study' : 'meetings';
}

export function furtherTypeIds(artifactTypeIds: string[] = []): string[] {
  return artifactTypeIds.filter(
    (id) => !BUILTIN_ARTIFACTS.has(id) && !GRAPH_ONLY_ARTIFACTS.has(id),
  );
}
