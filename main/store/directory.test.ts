import { readFile, writeFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import {
  createOrganisation,
  createPerson,
  createProject,
  deleteOrganisation,
  deletePerson,
  deleteProject,
  personSearchTerms,
  readOrganisations,
  readPeople,
  readProjects,
  resolveCoverPath,
  resolveLogoPath,
  resolvePhotoPath,
  updateOrganisation,
  updatePerson,
  updateProject,
} from './directory';
import { userDataFile } from './foundations';
import { createRelation, readRelations } from './relations';
import { document, mention, writeSession } from './testSessions';

const bytes = (text: string) => Buffer.from(text);

test.each([
  {
    kind: 'person',
    id: 'p',
    field: 'photoFile',
    create: (name: string, image?: Buffer) => createPerson({ name, photoBytes: image }),
    update: (id: string, image: Buffer) => updatePerson({ id, photoBytes: image }),
    remove: deletePerson,
    list: async () => (await readPeople()).people,
    imagePath: resolvePhotoPath,
  },
  {
    kind: 'organisation',
    id: 'o',
    field: 'logoFile',
    create: (name: string, image?: Buffer) => createOrganisation({ name, logoBytes: image }),
    update: (id: string, image: Buffer) => updateOrganisation({ id, logoBytes: image }),
    remove: deleteOrganisation,
    list: async () => (await readOrganisations()).organisations,
    imagePath: resolveLogoPath,
  },
  {
    kind: 'project',
    id: 'pr',
    field: 'coverFile',
    create: (name: string, image?: Buffer) => createProject({ name, coverBytes: image }),
    update: (id: string, image: Buffer) => updateProject({ id, coverBytes: image }),
    remove: deleteProject,
    list: async () => (await readProjects()).projects,
    imagePath: resolveCoverPath,
  },
])('a $kind is created, changed and deleted with its picture', async (directory) => {
  const { create, update, remove, list, imagePath, field, id, kind } = directory;
  const first = await create(' First ');
  const second = await create('Second', bytes('one'));
  expect(first).toEqual({
    id: `${id}0`,
    name: 'First',
    createdAt: expect.any(String),
    updatedAt: expect.any(String),
  });
  const imageOf = (record: object) => imagePath((record as Record<string, string>)[field]!)!;
  expect(await readFile(imageOf(second), 'utf8')).toBe('one');

  const pictured = imageOf(await update(second.id, bytes('two')));
  expect(await readFile(pictured, 'utf8')).toBe('two');
  expect(await update(second.id, bytes(''))).not.toHaveProperty(field);
  await expect(readFile(pictured)).rejects.toThrow('ENOENT');

  // Meetings still name the deleted one, so nobody else may get its id.
  await remove(second.id);
  expect((await create('Third')).id).toBe(`${id}2`);
  expect((await list()).map(({ name }) => name)).toEqual(['First', 'Third']);
  await expect(remove(second.id)).rejects.toThrow(`${kind} ${second.id} not found`);
  await expect(create('  ')).rejects.toThrow(`${kind} name cannot be empty`);
});

test('fields are cleaned; an absent one stays, null or nothing removes it', async () => {
  const { id } = await createPerson({
    name: 'Anna Berg',
    aliases: [' Annie ', 'annie', ''],
    notes: ' met in Oslo ',
    email: ' ',
  });
  expect(await updatePerson({ id, name: 'Anna B.' })).toMatchObject({
    name: 'Anna B.',
    aliases: ['Annie'],
    notes: 'met in Oslo',
  });
  const emptied = await updatePerson({ id, aliases: [], notes: null });
  expect(Object.keys(emptied).sort()).toEqual(['createdAt', 'id', 'name', 'updatedAt']);
  expect(personSearchTerms({ name: 'Anna', aliases: ['anna', ' Annie', ''] })).toEqual([
    'Anna',
    'Annie',
  ]);
});

test('a deleted record takes its relations along', async () => {
  const person = await createPerson({ name: 'Bo' });
  const organisation = await createOrganisation({ name: 'Acme' });
  await createRelation({
    type: 'works_at',
    aKind: 'organisation',
    aId: organisation.id,
    bKind: 'person',
    bId: person.id,
  });
  await deleteOrganisation(organisation.id);
  expect((await readRelations()).relations).toEqual([]);
});

test('edits from two windows at once all survive', async () => {
  const before = (await readPeople()).people.length;
  await Promise.all(
    Array.from({ length: 20 }, (_, index) => createPerson({ name: `New ${index}` })),
  );
  const { people } = await readPeople();
  expect(people).toHaveLength(before + 20);
  expect(new Set(people.map(({ id }) => id)).size).toBe(people.length);
});

test('a list that was damaged gives nobody an id that meetings or relations still name', async () => {
  const links = [mention('m0', 'person', 'Eva', { personId: 'p70' })];
  await writeSession('met', {}, { 'mentions.json': document('met', { items: links }) });
  const ends = { aKind: 'person', aId: 'p3', bKind: 'project', bId: 'pr40' } as const;
  await createRelation({ type: 'leads', ...ends });
  await writeFile(userDataFile('people.json'), '');
  await writeFile(userDataFile('projects.json'), '');
  expect((await createPerson({ name: 'Somebody else' })).id).toBe('p71');
  expect((await createProject({ name: 'Something else' })).id).toBe('pr41');
});

test.each(['../people.json', '..', 'a/b.jpg', ''])('%j is no picture', (name) => {
  expect(resolvePhotoPath(name)).toBeNull();
});
