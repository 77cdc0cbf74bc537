import { expect, test } from 'vitest';
import type { FolderWire, SessionListItem } from '../../shared/records';
import { overviewRows } from './overviewRows';
import { recordedSec } from './scope';

const folder = (id: string, parentId: string | null, sessionIds: string[]) =>
  ({ kind: 'manual', id, name: id, parentId, sessionIds, space: 'business' }) as FolderWire;
const sessions = (...ids: string[]) =>
  ids.map((id) => ({ session: { id, title: id } }) as SessionListItem);

test('sessions stand under the folders below the one on screen, which count what is below them', () => {
  const folders = [
    folder('coast', null, ['a']),
    folder('gates', 'coast', ['b']),
    folder('molde', 'gates', ['c']),
    folder('crew', 'coast', ['d']),
  ];
  const rows = overviewRows(sessions('c', 'a', 'b', 'd'), 'grouped', folders, 'coast');
  expect(
    rows.map((row) =>
      row.kind === 'session'
        ? `${' '.repeat(row.depth)}${row.item.session.id}`
        : `${' '.repeat(row.depth)}${row.name} (${row.count})`,
    ),
  ).toEqual(['a', 'crew (1)', ' d', 'gates (2)', ' b', ' molde (1)', '  c']);
});

test.each([
  { given: 'an hour with a pause', pauses: [{ pausedAtSec: 600, resumedAtSec: 1200 }], sec: 3000 },
  { given: 'an end during a pause', pauses: [{ pausedAtSec: 3000 }], sec: 3000 },
  { given: 'no end yet', endedAt: undefined, sec: 0 },
])('recorded time of $given: $sec s', ({ pauses, sec, ...rest }) => {
  const hour = { startedAt: '2026-01-01T09:00:00Z', endedAt: '2026-01-01T10:00:00Z' };
  expect(recordedSec({ ...hour, ...rest, pauses })).toBe(sec);
});
