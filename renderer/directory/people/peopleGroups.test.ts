import { expect, test } from 'vitest';
import type { DirectoryEntry } from '../entries';
import { groupPeople } from './peopleGroups';

const entries = (kind: 'person' | 'organisation', names: string[]): DirectoryEntry[] =>
  names.map((name) => ({ kind, id: name, name }));

const all = {
  people: [...entries('person', ['Zoe', 'Ada', 'Max', 'Ida']), entry('Tomasz', 'Tomek')],
  organisations: entries('organisation', ['Acme', 'Birch', 'Coast', 'Empty']),
  peopleByOrganisation: new Map([
    ['Acme', new Set(['Max'])],
    ['Birch', new Set(['Tomasz', 'Ada', 'gone'])],
    ['Coast', new Set(['Ada', 'Max', 'Zoe'])],
  ]),
};

function entry(name: string, alias: string): DirectoryEntry {
  return { kind: 'person', id: name, name, aliases: [alias] };
}

test.each([
  {
    given: 'the user at Coast',
    options: { ownerPersonId: 'Zoe', query: '' },
    groups: ['Coast: Zoe Ada Max', 'Acme: Max', 'Birch: Ada Tomasz', 'null: Ida'],
  },
  {
    given: 'nobody who is the user',
    options: { query: '' },
    groups: ['Acme: Max', 'Birch: Ada Tomasz', 'Coast: Ada Max Zoe', 'null: Ida'],
  },
  // Whoever belongs somewhere isn't shown as belonging nowhere when their group is narrowed.
  { given: 'a part of an alias', options: { query: ' OME' }, groups: ['Birch: Tomasz'] },
])('with $given people are grouped in order', ({ options, groups }) => {
  const byName = (a: { name: string }, b: { name: string }) => a.name.localeCompare(b.name);
  const shown = groupPeople(all, { ...options, byName }).map(
    ({ organisation, people }) =>
      `${organisation?.name ?? null}: ${people.map(({ name }) => name).join(' ')}`,
  );
  expect(shown).toEqual(groups);
});
