import { expect, test } from 'vitest';
import { type EntityOrder, type Figures, inOrder } from './entityOrder';

const entries = ['Zoo', 'Quay', 'Ferry', 'Gates'].map((name) => ({
  ...{ kind: 'project' as const, id: name, name },
  updatedAt: '2026-03-01T00:00:00.000Z',
}));

const met = (meetings: number, lastActivityAt: string) => ({
  ...{ meetings, lastActivityAt, relations: 0, people: 0 },
});
const figures: Figures = {
  Zoo: met(3, '2026-02-01T09:00:00.000Z'),
  Gates: met(3, '2026-04-01T09:00:00.000Z'),
  Quay: met(5, '2026-02-01T10:00:00+01:00'),
};

test.each<{ order: EntityOrder; known: Figures; names: string }>([
  { order: 'name', known: figures, names: 'Ferry Gates Quay Zoo' },
  { order: 'meetings', known: figures, names: 'Quay Gates Zoo Ferry' },
  { order: 'meetings', known: {}, names: 'Ferry Gates Quay Zoo' },
  { order: 'recent', known: figures, names: 'Gates Ferry Quay Zoo' },
])('by $order they stand as $names', ({ order, known, names }) => {
  const byName = (a: { name: string }, b: { name: string }) => a.name.localeCompare(b.name);
  expect(
    inOrder(entries, order, known, byName)
      .map(({ name }) => name)
      .join(' '),
  ).toBe(names);
});
