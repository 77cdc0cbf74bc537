import { expect, test } from 'vitest';
import { groupByToken } from './legalTokens';

test('known words come first, in their order; others as they were met, and no item is lost', () => {
  const kinds = ['Claim ', undefined, 'fact', 'opinion', 'claim'];
  const items = kinds.map((kind, id) => ({
    id,
    fields: (kind ? { kind } : {}) as Record<string, string>,
  }));
  const groups = groupByToken(items, 'kind', 'factKind');
  expect(groups.map(({ token, items }) => [token, items.map(({ id }) => id)])).toEqual([
    ['fact', [2]],
    ['claim', [0, 4]],
    ['', [1]],
    ['opinion', [3]],
  ]);
});
