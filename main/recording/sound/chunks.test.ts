import { expect, test } from 'vitest';
import { newSessionId, updateSessionRecord } from '../../store/sessionFolder';
import { writeSession } from '../../store/testSessions';
import { listChunks, nextChunkIndex, placeChunks } from './chunks';

const fullChunk = 44 + 160_000;

test.each([
  {
    given: 'whole chunks',
    chunks: [
      [0, fullChunk],
      [1, fullChunk + 32],
    ],
    starts: [0, 5],
  },
  {
    given: 'a short one',
    chunks: [
      [0, 44 + 32_000],
      [1, 20],
      [2, 44],
    ],
    starts: [0, 1, 1],
  },
  {
    given: 'a lost one',
    chunks: [
      [1, fullChunk],
      [4, fullChunk],
    ],
    starts: [5, 20],
  },
  {
    given: 'numbers from elsewhere',
    chunks: [
      [9000, fullChunk],
      [9001, 0],
    ],
    starts: [0, 5],
  },
])('chunks stand where they were recorded: $given', ({ chunks, starts }) => {
  const placed = placeChunks(chunks.map(([index, bytes]) => ({ index: index!, bytes: bytes! })));
  expect(placed.map(({ startSec }) => startSec)).toEqual(starts);
});

test('only numbered sound files are chunks, and the next one comes after the highest', async () => {
  await writeSession('s1', {}, { 'mic/000002.wav': 'x', 'mic/000010.wav': 'x', 'mic/a.wav': 'x' });
  expect((await listChunks('s1', 'mic')).map(({ index }) => index)).toEqual([2, 10]);
  expect(await nextChunkIndex('s1', 'mic')).toBe(11);
  expect(await nextChunkIndex('s1', 'system')).toBe(0);
  await expect(listChunks('../s1', 'mic')).rejects.toThrow('invalid sessionId');
});

test('two changes of a record at once are both kept', async () => {
  await writeSession('s2');
  await Promise.all([
    updateSessionRecord('s2', (session) => ({ ...session, title: 'new' })),
    updateSessionRecord('s2', (session) => ({ ...session, favorite: true })),
  ]);
  expect(await updateSessionRecord('s2', () => undefined)).toMatchObject({
    title: 'new',
    favorite: true,
  });
  expect(newSessionId(new Date('2025-06-02T09:30:00.500Z'))).toMatch(
    /^20250602T093000-[0-9a-f]{6}$/,
  );
});
