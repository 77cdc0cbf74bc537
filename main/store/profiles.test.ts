import { beforeAll, expect, test } from 'vitest';
import { createOrganisation, createPerson, createProject, updatePerson } from './directory';
import {
  computeDirectoryAggregates,
  getEntityProfile,
  getPersonProfile,
  listEnrichedRelationsFor,
} from './profiles';
import { createRelation } from './relations';
import { document, mention, writeSession } from './testSessions';

// Anna (p0) and Bo (p1) meet in "first", Bo and Cy (p2) in "second". Acme is named in both, once by
// an alias; in "third" somebody else's Acme is linked to a deleted record.
beforeAll(async () => {
  for (const name of ['Anna', 'Bo', 'Cy']) await createPerson({ name });
  await updatePerson({ id: 'p1', photoBytes: Buffer.from('x') });
  await createOrganisation({ name: 'Acme', aliases: ['Acme Inc'] });
  await createOrganisation({ name: 'ACME' });
  await createProject({ name: 'Launch' });
  const person = { kind: 'person', id: '' } as const;
  await createRelation({
    type: 'works_at',
    aKind: person.kind,
    aId: 'p0',
    bKind: 'organisation',
    bId: 'o0',
  });
  await createRelation({
    type: 'reports_to',
    aKind: person.kind,
    aId: 'p1',
    bKind: person.kind,
    bId: 'p0',
  });

  const session = (id: string, day: number, items: object[]) =>
    writeSession(
      id,
      { startedAt: `2026-01-0${day}T09:00:00.000Z`, title: `The ${id}` },
      { 'mentions.json': document(id, { items }) },
    );
  await session('first', 1, [
    mention('m0', 'person', 'Anna', { personId: 'p0', aliases: [] }),
    mention('m1', 'person', 'Bo', { personId: 'p1' }),
    mention('m2', 'organization', ' acme inc ', { dismissed: true }),
  ]);
  await session('second', 2, [
    mention('m0', 'person', 'Bo', { personId: 'p1' }),
    mention('m1', 'person', 'Cy', { personId: 'p2' }),
    mention('m2', 'person', 'Cyril', { personId: 'p2', aliases: ['C.'] }),
    mention('m3', 'person', 'Anna'),
    mention('m4', 'organization', 'The company', { aliases: ['Acme'] }),
  ]);
  await session('third', 3, [mention('m0', 'organization', 'Acme', { organisationId: 'o9' })]);
  await writeSession('damaged', {}, { 'mentions.json': '{' });
});

const inSession = (id: string, day: number) => ({
  sessionId: id,
  sessionTitle: `The ${id}`,
  startedAt: `2026-01-0${day}T09:00:00.000Z`,
  status: 'ready',
});

test('a person’s profile holds every mention that is linked to them, newest first', async () => {
  const { person, sessions, mentions } = await getPersonProfile('p1');
  expect(person.name).toBe('Bo');
  expect(sessions).toEqual([
    { ...inSession('second', 2), mentionCount: 1 },
    { ...inSession('first', 1), mentionCount: 1 },
  ]);
  expect(mentions[0]).toEqual({
    ...inSession('second', 2),
    mentionId: 'm0',
    name: 'Bo',
    sources: [],
    personId: 'p1',
  });
  expect((await getPersonProfile('p2')).sessions[0]?.mentionCount).toBe(2);
  await expect(getPersonProfile('p9')).rejects.toThrow('person p9 not found');
});

test('relations are seen from either end, with the meetings that both ends share', async () => {
  expect(await listEnrichedRelationsFor('organisation', 'o0')).toEqual([
    {
      relation: expect.objectContaining({ type: 'works_at' }),
      otherKind: 'person',
      otherId: 'p0',
      otherName: 'Anna',
      reversed: true,
      sharedSessions: 1,
      firstSharedAt: inSession('first', 1).startedAt,
      lastSharedAt: inSession('first', 1).startedAt,
    },
  ]);
  expect(await listEnrichedRelationsFor('person', 'p0')).toMatchObject([
    { otherName: 'Acme', reversed: false },
    { otherName: 'Bo', reversed: true, otherImage: expect.stringMatching(/\/p1-\w+\.jpg$/) },
  ]);
});

test('an organisation’s profile also knows whom one meets through whom', async () => {
  const profile = await getEntityProfile('organisation', 'o0');
  expect(profile.entity).toMatchObject({ kind: 'organisation', organisation: { id: 'o0' } });
  expect(profile.mentions.map(({ mentionId, dismissed }) => [mentionId, dismissed])).toEqual([
    ['m4', undefined],
    ['m2', true],
  ]);
  expect(profile.coMeetingPeople.map(({ name, sharedSessions }) => [name, sharedSessions])).toEqual(
    [
      ['Bo', 2],
      ['Anna', 1],
      ['Cy', 1],
    ],
  );
  const anna = await getEntityProfile('person', 'p0');
  expect(anna.coMeetingPeople).toMatchObject([{ personId: 'p1' }]);
  expect(anna.secondDegreePeople).toEqual([
    { personId: 'p2', name: 'Cy', via: { bridgeKind: 'person', bridgeId: 'p1', bridgeName: 'Bo' } },
  ]);
  await expect(getEntityProfile('project', 'pr9')).rejects.toThrow('project pr9 not found');
});

test('in the aggregates a mention counts for one record, and a deleted one gets none', async () => {
  const none = { meetings: 0, relations: 0, people: 0, lastActivityAt: null };
  expect(await computeDirectoryAggregates('organisation')).toEqual({
    o0: { meetings: 2, relations: 1, people: 1, lastActivityAt: inSession('second', 2).startedAt },
    o1: none,
  });
  expect(await computeDirectoryAggregates('project')).toEqual({ pr0: none });
});

test('an edited mention is seen at once', async () => {
  await writeSession('third', {}, { 'mentions.json': document('third', { items: [] }) });
  await writeSession(
    'fourth',
    {},
    {
      'mentions.json': document('fourth', { items: [mention('m0', 'project', 'launch')] }),
    },
  );
  expect(await computeDirectoryAggregates('project')).toMatchObject({ pr0: { meetings: 1 } });
  expect((await getEntityProfile('project', 'pr0')).sessions).toHaveLength(1);
});
