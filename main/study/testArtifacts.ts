import type { GenericArtifact } from '../store/artifacts';

/** For tests: the content of an artifact's file, with an item for each map of fields. */
export function artifact(
  sessionId: string,
  artifactTypeId: string,
  items: Record<string, string>[],
  { extractionId = 'primary', sources = ['u1'] } = {},
): GenericArtifact {
  return {
    schemaVersion: 1,
    sessionId,
    extractionId,
    artifactTypeId,
    items: items.map((fields, number) => ({ id: `a${number}`, fields, sources, reviewed: false })),
  };
}
