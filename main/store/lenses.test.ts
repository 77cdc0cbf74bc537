import { readFile, writeFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { DEFAULT_ARTIFACT_TYPES } from '../../shared/artifactTypes';
import { listArtifactTypes } from './artifactTypes';
import { DEFAULT_LENSES } from './builtInLenses';
import { userDataFile } from './foundations';
import {
  cloudLensIdFor,
  createLensPreset,
  deleteLens,
  getActiveLensById,
  getLens,
  lensIdFor,
  lensPrompt,
  listLenses,
  renderPrompt,
  updateLens,
} from './lenses';

test('built-in artifact types come from this version, the user’s own stay', async () => {
  const path = userDataFile('artifactTypes.json');
  await listArtifactTypes();
  const file = JSON.parse(await readFile(path, 'utf8'));
  file.artifactTypes = [
    { ...file.artifactTypes[0], id: 'glossary', builtin: undefined },
    { ...file.artifactTypes[1], name: 'Renamed', createdAt: 'then' },
  ];
  await writeFile(path, JSON.stringify(file));
  const types = await listArtifactTypes();
  expect(types.map(({ id }) => id)).toEqual([
    ...DEFAULT_ARTIFACT_TYPES.map(({ id }) => id),
    'glossary',
  ]);
  expect(types[1]).toEqual({ ...DEFAULT_ARTIFACT_TYPES[1], createdAt: 'then' });
  expect(JSON.parse(await readFile(path, 'utf8')).artifactTypes).toEqual(types);

  await writeFile(path, '{');
  expect(await listArtifactTypes()).toHaveLength(DEFAULT_ARTIFACT_TYPES.length);
  expect(await readFile(path, 'utf8')).toBe('{');
});

test.each([
  ['Quick intake', 'quick_intake'],
  ['1st', 'preset_1st'],
  ['!!', 'preset'],
  ['Legal', 'legal_2'],
])('a preset called %j gets the id %j', (name, id) => {
  expect(lensIdFor(name, new Set(['legal']))).toBe(id);
});

test('a preset is made, changed and deleted; built-in lenses are not', async () => {
  await writeFile(userDataFile('artifactTypes.json'), JSON.stringify({}));
  const types = ['flashcards', 'unknown', 'flashcards'];
  const preset = await createLensPreset({ name: ' ', basedOn: 'meetings', artifactTypeIds: types });
  expect(preset).toMatchObject({
    id: 'meetings_2',
    name: 'Meetings',
    artifactTypeIds: ['flashcards'],
  });
  expect(lensPrompt(preset, 'flashcards')).toBe(lensPrompt(DEFAULT_LENSES[1]!, 'flashcards'));
  expect(cloudLensIdFor(preset, 'flashcards')).toBe('student');
  expect(() => lensPrompt(preset, 'unknown')).toThrow('has no prompt for "unknown"');

  expect(await updateLens(preset.id, { name: 'Cards' })).toMatchObject({ name: 'Cards' });
  await expect(updateLens(preset.id, { artifactTypeIds: ['unknown'] })).rejects.toThrow(
    'preset needs at least one artifact type',
  );
  await expect(updateLens('legal', {})).rejects.toThrow('builtin lenses cannot be edited');
  await expect(deleteLens('legal')).rejects.toThrow('builtin lenses cannot be deleted');
  await deleteLens(preset.id);
  expect((await listLenses()).map(({ id }) => id)).toEqual(['meetings', 'student', 'legal']);
  expect(await getLens(preset.id)).toBeNull();
  expect((await getActiveLensById(preset.id)).id).toBe('meetings');
});

test('every built-in lens can ask for all it lists, naming the fields of each type', () => {
  const text = (name: string) => `some ${name}`;
  const vars = Object.fromEntries(
    'detectedLanguage language targetLang translateHint ownerHint glossary transcript priorCase source'
      .split(' ')
      .map((name) => [name, text(name)]),
  );
  for (const lens of DEFAULT_LENSES) {
    for (const id of [...lens.artifactTypeIds, 'mentions/summary']) {
      const { system, user } = lensPrompt(lens, id);
      expect(renderPrompt(system + user, vars)).not.toMatch(/\{\{|\}\}/);
      const type = DEFAULT_ARTIFACT_TYPES.find((type) => type.id === id);
      for (const { key } of type?.fields ?? []) expect(user).toContain(`"${key}"`);
    }
  }
});

test('an empty section vanishes, and values are never read as a template', () => {
  const template = '{{#glossary}}Terms: {{glossary}}\n{{/glossary}}{{transcript}}{{constructor}}';
  expect(renderPrompt(template, { glossary: '', transcript: '$& {{glossary}}' })).toBe(
    '$& {{glossary}}',
  );
  expect(renderPrompt(template, { glossary: 'Brønnøy' })).toBe('Terms: Brønnøy\n');
});
