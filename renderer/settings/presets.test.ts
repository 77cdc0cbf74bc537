import { expect, test } from 'vitest';
import { inOrder, pickableTypes, toggleType } from './presets';

const MEETINGS = ['summary', 'tasks', 'decisions', 'mentions'];

test('a preset keeps what its base has and nobody can choose, in the order of the base', () => {
  const registry = ['topics', 'mentions', 'summary', 'flashcards'];
  expect(pickableTypes(MEETINGS, registry)).toEqual([
    'summary',
    'tasks',
    'decisions',
    'topics',
    'flashcards',
  ]);

  const chosen = ['flashcards', 'tasks', 'topics', 'tasks'].reduce(toggleType, MEETINGS);
  expect(inOrder(chosen, MEETINGS)).toEqual([...MEETINGS, 'flashcards', 'topics']);
});
