import type { ArtifactAudience } from './artifactTypes';

// Apart from the schemas, which would make the settings page load them.

/** `overrides` are the settings' `artifactAudience`. A type that nobody placed is internal. */
export function audienceFor(
  typeId: string,
  overrides: Readonly<Record<string, ArtifactAudience>>,
): ArtifactAudience {
  return own(overrides, typeId) ?? own(DEFAULT_ARTIFACT_AUDIENCE, typeId) ?? 'internal';
}

function own<T>(map: Readonly<Record<string, T>>, key: string): T | undefined {
  return Object.hasOwn(map, key) ? map[key] : undefined;
}

export const DEFAULT_ARTIFACT_AUDIENCE: Readonly<Record<string, ArtifactAudience>> = {
  summary: 'optional',
  tasks: 'optional',
  decisions: 'optional',
  mentions: 'internal',
  topics: 'internal',
  key_concepts: 'internal',
  flashcards: 'internal',
  open_questions: 'client',
  concept_relations: 'internal',
  case_facts: 'internal',
  case_developments: 'internal',
  case_timeline: 'optional',
  case_actors: 'internal',
  case_documents: 'client',
  case_deadlines: 'internal',
};
