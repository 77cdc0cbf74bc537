import { expect, test } from 'vitest';
import { nameToId, newForm, problemOf, withNewProperty } from './relationTypeForm';

test.each([
  ['Works closely with', 'works_closely_with'],
  ['Customer of (B2B)', 'customer_of_b2b'],
  ['Déjà vu', 'd_j_vu'],
  ['– –', ''],
  [`${'x'.repeat(63)} y`, `${'x'.repeat(63)}_`],
])('the name "%s" suggests the id "%s"', (name, id) => {
  expect(nameToId(name)).toBe(id);
});

const complete = { ...newForm(), id: 'a', name: 'A', forwardVerb: 'a', inverseVerb: 'b' };
const field = (key: string, label = 'Role') => ({ key, label, type: 'text' as const });

test.each([
  { given: 'nothing wrong', form: {}, problem: undefined },
  { given: 'a blank verb', form: { inverseVerb: ' ' }, problem: 'errorRequired' },
  { given: 'a digit in front', form: { id: '3d_printing' }, problem: 'errorInvalidId' },
  { given: 'a capital', form: { properties: [field('Role')] }, problem: 'errorPropertyKey' },
  { given: 'no label', form: { properties: [field('role', ' ')] }, problem: 'errorPropertyLabel' },
  {
    given: 'one key for two',
    form: { properties: [field('role'), field('role')] },
    problem: 'errorPropertyTwice',
  },
])('a type with $given has the problem $problem', ({ form, problem }) => {
  expect(
    problemOf({ ...complete, ...form })?.[0]
      .split('.')
      .at(-1),
  ).toBe(problem);
});

test('a new field never takes the key of one that is there', () => {
  const three = withNewProperty(withNewProperty(withNewProperty([])));
  expect(withNewProperty(three.slice(1)).map(({ key }) => key)).toEqual([
    'field_2',
    'field_3',
    'field_4',
  ]);
});
