import { expect, test } from 'vitest';
import {
  addVideoNote,
  listVideoNotes,
  readNotes,
  removeVideoNote,
  updateVideoNote,
  writeNotes,
} from './notes';
import { writeSession } from './testSessions';

test('free notes are kept up to 262144 bytes, and the last save wins', async () => {
  await writeSession('notes');
  expect(await readNotes('notes')).toBe('');
  const most = 'é'.repeat(131_072);
  await Promise.all([
    writeNotes('notes', most),
    writeNotes('notes', ''),
    writeNotes('notes', 'last'),
  ]);
  expect(await readNotes('notes')).toBe('last');
  await writeNotes('notes', most);
  await expect(writeNotes('notes', `${most}a`)).rejects.toThrow('notes exceed 262144 bytes');
  expect(await readNotes('notes')).toBe(most);
  await writeNotes('notes', '');
  expect(await readNotes('notes')).toBe('');
});

test('pinned notes stay in the order of the recording', async () => {
  await writeSession('pinned');
  const [late, early] = await Promise.all([
    addVideoNote('pinned', 83.5, 'exam topic'),
    addVideoNote('pinned', -1, 'x'.repeat(5000)),
  ]);
  expect(early).toMatchObject({ id: expect.stringMatching(/^n[0-9a-f]{12}$/), seekSec: 0 });
  expect(await listVideoNotes('pinned')).toEqual([early, late]);

  await updateVideoNote('pinned', early.id, { seekSec: 90 });
  await updateVideoNote('pinned', 'unknown', { text: 'nobody' });
  expect((await listVideoNotes('pinned')).map(({ id, text }) => [id, text.length])).toEqual([
    [late.id, 10],
    [early.id, 4096],
  ]);
  await removeVideoNote('pinned', late.id);
  expect(await listVideoNotes('pinned')).toHaveLength(1);
});

test('a damaged file of pinned notes reads as none, and no change replaces it', async () => {
  await writeSession('damaged', {}, { 'notes-timeline.json': '{"notes": [' });
  expect(await listVideoNotes('damaged')).toEqual([]);
  await expect(addVideoNote('damaged', 1, 'new')).rejects.toThrow('notes-timeline.json: invalid');
});
