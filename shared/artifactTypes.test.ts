import { expect, test } from 'vitest';
import { type ArtifactAudience, ArtifactTypesFile, DEFAULT_ARTIFACT_TYPES } from './artifactTypes';
import { audienceFor } from './audience';
import { DEFAULT_RELATION_TYPES, RelationTypeId, RelationTypesFile } from './relations';

test('the types that ship with Orbelo fit their own files', () => {
  const relationTypes = { schemaVersion: 1, relationTypes: DEFAULT_RELATION_TYPES };
  expect(RelationTypesFile.parse(relationTypes)).toEqual(relationTypes);
  const artifactTypes = { schemaVersion: 1, artifactTypes: DEFAULT_ARTIFACT_TYPES };
  expect(ArtifactTypesFile.parse(artifactTypes)).toEqual(artifactTypes);
});

test.each([
  ['w', true],
  ['works_at', true],
  ['x'.repeat(64), true],
  ['x'.repeat(65), false],
  ['', false],
  ['Works', false],
  ['1st', false],
  ['works-at', false],
  ['../x', false],
])('the type id "%s" is valid: %s', (id, isValid) => {
  expect(RelationTypeId.safeParse(id).success).toBe(isValid);
});

test.each<[string, Record<string, ArtifactAudience>, ArtifactAudience]>([
  ['open_questions', {}, 'client'],
  ['open_questions', { open_questions: 'internal' }, 'internal'],
  ['glossary', {}, 'internal'],
  ['constructor', {}, 'internal'],
])('%s with %j is for: %s', (typeId, overrides, audience) => {
  expect(audienceFor(typeId, overrides)).toBe(audience);
});
