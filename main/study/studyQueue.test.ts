import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { emitEvent } from '../core/ipc';
import { createFolder } from '../store/folders';
import { document, writeSession } from '../store/testSessions';
import { getCached } from './folderViewCache';
import { gradeStudyItem } from './reviewState';
import { assembleStudyQueue, buildStudyQueue, queueView } from './studyQueue';
import { artifact } from './testArtifacts';

vi.mock('../core/ipc', { spy: true });

const NOW = Date.parse('2026-01-10T12:00:00Z');
const cards = (count: number, dueInDays?: (number: number) => number) =>
  Array.from({ length: count }, (_, number) => ({
    id: `${dueInDays ? 'rated' : 'new'}${number}`,
    ...(dueInDays && {
      state: { due: new Date(NOW + dueInDays(number) * 86_400_000).toISOString() },
    }),
  }));

test('due cards come first, the longest overdue in front, then some new ones', () => {
  const all = [...cards(30), ...cards(5, (number) => number - 4)];
  const { entries, counts } = assembleStudyQueue(all, { mode: 'due', now: NOW });
  expect(counts).toEqual({ due: 5, new: 20, later: 0, fading: 0, total: 35 });
  expect(entries.map(({ id }) => id)).toEqual([
    ...['rated0', 'rated1', 'rated2', 'rated3', 'rated4'],
    ...cards(20).map(({ id }) => id),
  ]);
  const many = assembleStudyQueue([...cards(3), ...cards(120, (n) => -n)], {
    mode: 'due',
    now: NOW,
  });
  expect([many.entries.length, many.entries[0]!.id, many.counts.due]).toEqual([
    100,
    'rated119',
    120,
  ]);
});

test.each([
  { mode: 'fading', ids: ['rated1'] },
  { mode: 'all', ids: ['rated0', 'rated1', 'rated2', 'new0', 'new1'] },
] as const)('the queue of $mode cards', ({ mode, ids }) => {
  const all = [...cards(2), ...cards(3, (number) => [-1, 2, 5][number]!)];
  const { entries, counts } = assembleStudyQueue(all, { mode, now: NOW });
  expect(entries.map(({ id }) => id)).toEqual(ids);
  expect(counts).toMatchObject({ later: 2, fading: 1 });
});

const transcript = document('x', {
  speakers: [{ id: 's1' }],
  utterances: [
    { id: 'u1', speakerId: 's1', startSec: 12, endSec: 15, text: ' Light bends. ' },
    { id: 'u2', speakerId: 's1', startSec: 15, endSec: 20, text: 'It is slower in glass.' },
  ],
});

test('cards lead back to their page, second or text', async () => {
  const card = artifact('x', 'flashcards', [{ front: 'Why?' }], { sources: ['u9', 'u1', 'u2'] });
  const files = { 'transcript.json': transcript, 'flashcards.json': card };
  const study = { space: 'study' } as const;
  const folder = await writeSession('recorded', study, { ...files, 'mic/0.wav': 'x' });
  await writeSession('written', study, files);
  await writeSession('pdf', study, { ...files, 'document.json': { utterancePage: { u1: 3 } } });
  await writeSession('meeting', {}, files);
  const sources = async () =>
    Object.fromEntries(
      (await buildStudyQueue({ space: 'study' })).cards.map(
        ({ sessionId, seekSec, pageNum, sourceText }) => [
          sessionId,
          seekSec ?? pageNum ?? sourceText,
        ],
      ),
    );
  const text = 'Light bends.\n\nIt is slower in glass.';
  expect(await sources()).toEqual({ recorded: 12, written: text, pdf: 3 });
  // Without its sound there is nothing to jump to.
  await rm(join(folder, 'mic'), { recursive: true });
  expect(await sources()).toMatchObject({ recorded: text });
});

test('what counts as a card', async () => {
  const shown = { front: 'c', back: 'Speed of light' };
  const items: Record<string, string>[] = [
    shown,
    { back: '' },
    { frontImages: '\nanki-media/a.png\n' },
    { front: 'hidden' },
  ];
  const first = artifact('one', 'flashcards', items);
  first.items[3]!.dismissed = true;
  await writeSession(
    'one',
    { title: 'One' },
    {
      'flashcards.json': first,
      'key_concepts.json': artifact('one', 'key_concepts', [{ term: 'c' }]),
      'extractions.json': {
        schemaVersion: 1,
        extractions: ['primary', 'again'].map((id) => ({
          ...{ id, lensId: 'student', createdAt: '', updatedAt: '' },
        })),
      },
      'extractions/again/flashcards.json': artifact('one', 'flashcards', [
        shown,
        { ...shown, note: 'Mine' },
      ]),
    },
  );
  const card = { sessionId: 'one', sessionTitle: 'One', status: 'new' };
  const { cards } = await buildStudyQueue({ sessionId: 'one' });
  expect(cards).toEqual([
    { ...card, ...shown, itemKey: 'primary/flashcards/a0' },
    {
      ...card,
      ...{ front: '', back: '', frontImages: ['anki-media/a.png'] },
      itemKey: 'primary/flashcards/a2',
    },
    { ...card, ...shown, note: 'Mine', itemKey: 'again/flashcards/a1' },
  ]);
});

test('a card rated "again" is back in the course without any other act', async () => {
  const folder = await writeSession(
    'lecture',
    { space: 'study' },
    { 'flashcards.json': artifact('lecture', 'flashcards', [{ front: 'c' }]) },
  );
  const init = { name: 'Course', kind: 'manual', space: 'study' } as const;
  const { id } = await createFolder({ ...init, sessionIds: ['lecture'] });
  const counts = async (options = {}) => (await getCached(queueView(), id, options)).counts;
  expect(await counts()).toMatchObject({ new: 1, due: 0 });
  await gradeStudyItem('lecture', 'primary/flashcards/a0', 1);
  expect(await counts({ fresh: true })).toMatchObject({ new: 0, due: 0, later: 1 });

  vi.useFakeTimers({ now: Date.now() + 10 * 60_000, toFake: ['Date'] });
  vi.mocked(emitEvent).mockClear();
  expect(await counts()).toMatchObject({ due: 0 });
  await vi.waitFor(() =>
    expect(emitEvent).toHaveBeenCalledWith('folder:viewUpdated', { folderId: id, view: 'queue' }),
  );
  expect(await counts()).toMatchObject({ due: 1 });

  // Generated anew, the card is another one.
  const path = join(folder, 'flashcards.json');
  const text = await readFile(path, 'utf8');
  await writeFile(path, text.replace('"a0"', '"a1"'));
  expect(await counts({ fresh: true })).toMatchObject({ new: 1, due: 0, total: 1 });
});
