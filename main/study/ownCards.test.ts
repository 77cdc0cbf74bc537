import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { readArtifact } from '../store/artifacts';
import { sessionDir } from '../store/foundations';
import { getSession } from '../store/sessions';
import { document, writeSession } from '../store/testSessions';
import { createManualCard, ensureMyCardsSession, setCardNote, utteranceAt } from './ownCards';

const utterances = [
  { id: 'u0', startSec: 0, endSec: 10 },
  { id: 'u1', startSec: 10, endSec: 20 },
  { id: 'u2', startSec: 30, endSec: 40 },
].map((spoken) => ({ ...spoken, speakerId: 's1', text: 'x' }));

test('a card made at a moment of a lecture leads back to it', async () => {
  const transcript = document('lecture', { speakers: [{ id: 's1' }], utterances });
  await writeSession('lecture', {}, { 'transcript.json': transcript });
  const card = { front: ' c ', back: '', sessionId: 'lecture', seekSec: 12.5 };
  expect(await createManualCard(card)).toEqual({
    sessionId: 'lecture',
    itemKey: 'primary/flashcards/a0',
    front: 'c',
    back: '',
  });
  const artifact = await readArtifact('lecture', 'flashcards');
  expect(artifact?.items[0]).toMatchObject({ fields: { front: 'c' }, sources: ['u1'] });
  for (const [second, id] of [
    [25, 'u1'],
    [99, 'u2'],
    [-1, 'u0'],
  ] as const) {
    expect(await utteranceAt('lecture', second)).toBe(id);
  }
});

test('cards without a lecture have a session of their own, made once', async () => {
  await expect(createManualCard({ front: ' ', back: 'x' })).rejects.toThrow('front required');
  const made = await Promise.all(
    ['a', 'b'].map((front) => createManualCard({ front, back: '', seekSec: 3 })),
  );
  expect(made.map(({ itemKey }) => itemKey).sort()).toEqual([
    'primary/flashcards/a0',
    'primary/flashcards/a1',
  ]);
  const { session } = await getSession('my-cards');
  expect(session).toMatchObject({ title: 'My Cards', space: 'study', status: 'ready' });
  const record = join(sessionDir('my-cards'), 'session.json');
  await writeFile(record, (await readFile(record, 'utf8')).replace('My Cards', 'Mine'));
  await ensureMyCardsSession();
  expect((await getSession('my-cards')).session.title).toBe('Mine');
});

test('a note is kept on its card, and one that could not be kept is an error', async () => {
  await writeSession('noted');
  const { itemKey } = await createManualCard({ front: 'c', back: 'x', sessionId: 'noted' });
  const note = { sessionId: 'noted', itemKey };
  const fields = async () => (await readArtifact('noted', 'flashcards'))?.items[0]?.fields;
  await setCardNote({ ...note, note: ' Remember ' });
  expect(await fields()).toEqual({ front: 'c', back: 'x', note: 'Remember' });
  await setCardNote({ ...note, note: ' ' });
  expect(await fields()).toEqual({ front: 'c', back: 'x' });

  await setCardNote({ ...note, itemKey: 'primary/flashcards/a9', note: 'gone' });
  await expect(setCardNote({ ...note, itemKey: 'primary/flashcards', note: 'x' })).rejects.toThrow(
    'invalid itemKey',
  );
  await writeFile(join(sessionDir('noted'), 'flashcards.json'), '{"items":');
  await expect(setCardNote({ ...note, note: 'x' })).rejects.toThrow('file-damaged');
});
