import { readFile, writeFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { userDataFile } from './foundations';
import {
  createRelation,
  createRelationType,
  deleteRelation,
  deleteRelationType,
  readRelations,
  readRelationTypes,
  updateRelation,
  updateRelationType,
} from './relations';

const typesPath = userDataFile('relationTypes.json');
const link = (type: string, a: string, b: string, properties?: Record<string, string>) => {
  const kind = { p: 'person', o: 'organisation' } as const;
  return createRelation({
    type,
    aKind: kind[a[0] as 'p'],
    aId: a,
    bKind: kind[b[0] as 'p'],
    bId: b,
    properties,
  });
};

test('the registry gains the built-in types it lacks and keeps what the user changed', async () => {
  expect((await readRelationTypes()).relationTypes).toHaveLength(16);
  await updateRelationType('works_at', { name: 'Employed by', description: '' });
  const file = JSON.parse(await readFile(typesPath, 'utf8'));
  file.relationTypes = file.relationTypes.filter(({ id }: { id: string }) => id !== 'mentors');
  await writeFile(typesPath, JSON.stringify(file));
  const { relationTypes } = await readRelationTypes();
  expect(relationTypes.at(-1)?.id).toBe('mentors');
  expect(relationTypes[0]).toMatchObject({ name: 'Employed by', builtin: true });
  expect(relationTypes[0]).not.toHaveProperty('description');
  expect(JSON.parse(await readFile(typesPath, 'utf8')).relationTypes).toHaveLength(16);
});

test('own types are made and deleted; built-in ones stay', async () => {
  const input = {
    id: 'knows',
    name: ' Knows ',
    forwardVerb: 'knows',
    inverseVerb: 'knows',
    aKind: 'person' as const,
    bKind: 'person' as const,
    properties: [],
    color: 'sky' as const,
    symmetric: true,
  };
  expect(await createRelationType(input)).toMatchObject({ name: 'Knows', symmetric: true });
  await expect(createRelationType(input)).rejects.toThrow('relation type "knows" already exists');
  expect(await updateRelationType('knows', { symmetric: false })).not.toHaveProperty('symmetric');
  await deleteRelationType('knows');
  await deleteRelationType('knows');
  await expect(updateRelationType('knows', {})).rejects.toThrow('relation type knows not found');
  await expect(deleteRelationType('works_at')).rejects.toThrow(
    'cannot delete a built-in relation type',
  );
});

test.each([
  ['unknown', 'p1', 'p1', 'unknown relation type "unknown"'],
  ['works_at', 'p1', 'p1', 'cannot relate an entity to itself'],
  [
    'works_at',
    'p1',
    'p2',
    'relation type "works_at" expects person ↔ organisation, got person / person',
  ],
])('"%s" from %s to %s is refused', async (type, a, b, words) => {
  await expect(link(type, a, b)).rejects.toThrow(words);
});

test('the same link made again is one relation with merged properties', async () => {
  const first = await link('works_at', 'o1', 'p1', { role: ' CTO ', notes: '' });
  expect(first).toMatchObject({ aId: 'p1', bId: 'o1', properties: { role: 'CTO' } });
  expect(await link('works_at', 'p1', 'o1', { since: '2020' })).toMatchObject({
    id: first.id,
    properties: { role: 'CTO', since: '2020' },
  });
  const partners = await link('partner_of', 'o2', 'o1');
  expect((await link('partner_of', 'o1', 'o2')).id).toBe(partners.id);
  // Reporting has a direction, so these are two links.
  await link('reports_to', 'p1', 'p2');
  await link('reports_to', 'p2', 'p1');
  expect((await readRelations()).relations.map(({ id }) => id)).toEqual(['r0', 'r1', 'r2', 'r3']);

  expect(await updateRelation({ id: first.id })).not.toHaveProperty('properties');
  await deleteRelation(first.id);
  await deleteRelation(first.id);
  await expect(updateRelation({ id: first.id })).rejects.toThrow('relation r0 not found');
});
