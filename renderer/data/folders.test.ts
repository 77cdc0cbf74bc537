import { expect, test } from 'vitest';
import type { FolderWire, SessionListItem } from '../../shared/records';
import {
  bulletColorFor,
  canMoveUnder,
  filterByFolder,
  folderCrumbsFor,
  type ManualFolder,
  pickNewFolderColor,
  relativeCrumbs,
} from './folders';

function manual(
  id: string,
  parentId: string | null,
  more: Partial<ManualFolder> = {},
): ManualFolder {
  return { id, name: id, kind: 'manual', space: 'business', sessionIds: [], parentId, ...more };
}

function item(id: string, tags?: string[]): SessionListItem {
  return { session: { id, tags, space: 'business' } } as SessionListItem;
}

const weekly: FolderWire = {
  id: 'weekly',
  name: 'weekly',
  kind: 'dynamic',
  space: 'business',
  match: { allTags: ['weekly'], anyTags: ['planning', 'retro'] },
};

// A holds B, which holds C; D stands alone.
const tree: FolderWire[] = [
  manual('A', null, { bulletColor: '#F87171' }),
  manual('B', 'A', { sessionIds: ['s1'] }),
  manual('C', 'B', { sessionIds: ['s2'], bulletColor: '#fbbf24' }),
  manual('D', null),
  weekly,
];

test('a folder holds what is filed below it, a dynamic one what bears its tags', () => {
  const items = [item('s1'), item('s2', ['Weekly', 'Retro']), item('s3', ['weekly'])];
  const held = (folder: FolderWire) => filterByFolder(items, folder, tree).map((i) => i.session.id);
  expect(held(tree[0]!)).toEqual(['s1', 's2']);
  expect(held(tree[3]!)).toEqual([]);
  expect(held(weekly)).toEqual(['s2']);
});

test('a session knows its way down, even when folders run in a circle', () => {
  expect(folderCrumbsFor('s2', tree).map((crumb) => crumb.id)).toEqual(['A', 'B', 'C']);
  expect(relativeCrumbs(folderCrumbsFor('s2', tree), 'B').map((crumb) => crumb.id)).toEqual(['C']);
  expect(bulletColorFor('s2', tree)).toBe('#fbbf24');
  expect(bulletColorFor('s1', tree)).toBeUndefined();

  const circle = [manual('X', 'Y', { sessionIds: ['s1'] }), manual('Y', 'X')];
  expect(folderCrumbsFor('s1', circle).map((crumb) => crumb.id)).toEqual(['Y', 'X']);
  expect(filterByFolder([item('s1')], circle[1]!, circle)).toHaveLength(1);
});

test('a new folder gets the first free colour, whatever its letters look like', () => {
  expect(pickNewFolderColor(tree)).toBe('#fb923c');
});

test.each([
  ['A', 'A', 'itself'],
  ['B', 'A', 'its own parent'],
  ['A', 'C', 'a folder below it'],
  ['D', 'weekly', 'a dynamic folder'],
  ['weekly', 'D', 'a manual one, being dynamic'],
])('%s does not move under %s: %s', (moved, target) => {
  expect(canMoveUnder(moved, target, tree)).toBe(false);
});

test('a folder moves under a stranger', () => {
  expect(canMoveUnder('B', 'D', tree)).toBe(true);
});
