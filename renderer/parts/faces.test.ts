import { expect, test } from 'vitest';
import { initialsOf } from './faces';

test.each([
  ['Ada Marie Berg', 'AB'],
  ['  åse ', 'ÅS'],
  ['Q', 'Q'],
  [' ', '?'],
])('the initials of "%s" are %s', (name, initials) => {
  expect(initialsOf(name)).toBe(initials);
});
