import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createFolder, readFolders } from './folders';
import {
  addDecision,
  addTask,
  deleteTask,
  updateDecision,
  updateSummary,
  updateTask,
  updateUtterance,
} from './itemEdits';
import {
  setFavorite,
  setOwnerExcluded,
  setSessionSpace,
  setSuggestedTitle,
  setTags,
  updateSessionTitle,
} from './sessionEdits';
import { readSession } from './sessions';
import { document, writeSession } from './testSessions';

test('twenty edits of one session at once all survive', async () => {
  await writeSession('busy');
  await Promise.all([
    updateSessionTitle('busy', ' Weekly sync '),
    setTags('busy', [' Budget', 'budget', '', 'Roadmap ']),
    setFavorite('busy', true),
    setOwnerExcluded('busy', true),
    setSessionSpace('busy', 'study'),
    ...Array.from({ length: 15 }, (_, index) => addTask('busy', { title: `task ${index}` })),
  ]);
  expect(await readSession('busy')).toMatchObject({
    title: 'Weekly sync',
    tags: ['budget', 'roadmap'],
    favorite: true,
    ownerExcluded: true,
    space: 'study',
  });
  expect((await deleteTask('busy', 'none')).items.map(({ id }) => id)).toEqual(
    Array.from({ length: 15 }, (_, index) => `t${index}`),
  );
});

test('a field without a value is removed, and an applied title settles the suggested one', async () => {
  const path = await writeSession('plain', { favorite: true, tags: ['a'] });
  expect((await setSuggestedTitle('plain', 'x'.repeat(600))).suggestedTitle).toHaveLength(512);
  await updateSessionTitle('plain', 'Title');
  await setFavorite('plain', false);
  await setTags('plain', [' ']);
  const stored = JSON.parse(await readFile(join(path, 'session.json'), 'utf8'));
  for (const field of ['suggestedTitle', 'favorite', 'tags'])
    expect(stored).not.toHaveProperty(field);
  await expect(updateSessionTitle('plain', ' ')).rejects.toThrow('title cannot be empty');
  await expect(updateSessionTitle('plain', 'x'.repeat(513))).rejects.toThrow('title too long');
  await expect(setFavorite('../plain', true)).rejects.toThrow('invalid sessionId');
  await expect(setFavorite('nowhere', true)).rejects.toThrow('ENOENT');
});

test('a session that changes its space leaves the folders of the old one', async () => {
  await writeSession('moved');
  await createFolder({ name: 'a', kind: 'manual', space: 'business', sessionIds: ['moved'] });
  await setSessionSpace('moved', 'study');
  expect((await readFolders()).folders).toMatchObject([{ sessionIds: [] }]);
});

test('tasks and decisions are patched field by field, and the timeline follows', async () => {
  const path = await writeSession(
    'items',
    {},
    {
      'tasks.json': document('items', {
        items: [{ id: 't3', title: 'Call', assignee: 'Bo', sources: ['u0'], reviewed: false }],
      }),
      'transcript.json': document('items', {
        speakers: [],
        utterances: [{ id: 'u0', speakerId: 's', startSec: 4, endSec: 5, text: 'wrong' }],
      }),
    },
  );
  expect((await addTask('items', { title: ' Mail ', assignee: ' ' })).items[1]).toEqual({
    id: 't4',
    title: 'Mail',
    sources: [],
    reviewed: true,
    done: false,
    added: true,
  });
  const patched = await updateTask('items', 't3', { title: ' ', assignee: null, done: true });
  expect(patched.items[0]).toEqual({
    id: 't3',
    title: 'Call',
    sources: ['u0'],
    reviewed: false,
    done: true,
    added: true,
  });
  await addDecision('items', { text: 'Ship', rationale: 'ready' });
  expect((await updateDecision('items', 'd0', { rationale: '' })).items).toEqual([
    { id: 'd0', text: 'Ship', sources: [], reviewed: true, added: true },
  ]);
  await vi.waitFor(async () => {
    expect(await readFile(join(path, 'timeline.json'), 'utf8')).toContain('"taskId": "t3"');
  });

  expect((await updateUtterance('items', 'u0', '')).utterances[0]).toMatchObject({ text: '' });
  await expect(updateUtterance('items', 'u9', 'x')).rejects.toThrow('utterance u9 not found');
  await updateSummary('items', '');
  expect(await readFile(join(path, 'summary.md'), 'utf8')).toBe('');
});

test('a damaged or missing list fails the edit and stays as it is', async () => {
  const path = await writeSession('damaged', {}, { 'tasks.json': '{"items": [precious' });
  await expect(addTask('damaged', { title: 'new' })).rejects.toThrow('tasks.json: invalid JSON — ');
  expect(await readFile(join(path, 'tasks.json'), 'utf8')).toContain('precious');
  await expect(updateDecision('damaged', 'd0', {})).rejects.toThrow('ENOENT');
  await writeFile(join(path, 'tasks.json'), JSON.stringify(document('damaged', { items: [] })));
  await expect(addTask('damaged', { title: ' ' })).rejects.toThrow(
    'tasks.json: refusing to write invalid value — 1 issue(s)',
  );
});
