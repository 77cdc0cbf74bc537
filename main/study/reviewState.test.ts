import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { writeSession } from '../store/testSessions';
import { fsrsNext, type Rating } from './fsrs';
import { gradeStudyItem, nextReviewState, readReviewState } from './reviewState';

const DAY = 1440;

test.each<[Rating, number, number, number]>([
  [1, 0.4872, 7.6214, 10],
  [2, 1.4003, 6.3916, DAY],
  [3, 3.7145, 5.1618, 4 * DAY],
  [4, 13.8206, 3.932, 14 * DAY],
])('a new card rated %i', (rating, stability, difficulty, intervalMinutes) => {
  const next = fsrsNext(undefined, rating, 0);
  expect(next.stability).toBeCloseTo(stability, 4);
  expect(next.difficulty).toBeCloseTo(difficulty, 4);
  expect(next.intervalMinutes).toBe(intervalMinutes);
});

const good = { stability: 3.7145, difficulty: 5.1618 };
const again = { stability: 0.4872, difficulty: 7.6214 };

test.each([
  { previous: good, days: 4, rating: 3, stability: 14.8081, difficulty: 5.1618, due: 15 * DAY },
  { previous: good, days: 4, rating: 2, stability: 6.235, difficulty: 6.0315, due: 6 * DAY },
  { previous: good, days: 4, rating: 4, stability: 35.6141, difficulty: 4.2921, due: 36 * DAY },
  { previous: good, days: 4, rating: 1, stability: 1.4332, difficulty: 6.9012, due: 10 },
  { previous: again, days: 10 / DAY, rating: 3, stability: 0.5037, difficulty: 7.5452, due: DAY },
  // The clock was set back.
  { previous: good, days: -3, rating: 3, stability: 3.7145, difficulty: 5.1618, due: 4 * DAY },
  {
    previous: { stability: 400, difficulty: 1 },
    days: 0,
    rating: 3,
    stability: 400,
    difficulty: 1.129,
    due: 365 * DAY,
  },
] as const)('a known card: %j', ({ previous, days, rating, stability, difficulty, due }) => {
  const next = fsrsNext(previous, rating, days);
  expect(next.stability).toBeCloseTo(stability, 4);
  expect(next.difficulty).toBeCloseTo(difficulty, 4);
  expect(next.intervalMinutes).toBe(due);
});

test('counts reviews, and as lapses only what was known before', () => {
  const first = nextReviewState(undefined, 1, new Date('2026-01-01T10:00:00Z'));
  expect(first).toMatchObject({ due: '2026-01-01T10:10:00.000Z', reps: 1, lapses: 0 });
  const second = nextReviewState(first, 1, new Date('2026-01-01T10:10:00Z'));
  expect(second).toMatchObject({
    due: '2026-01-01T10:20:00.000Z',
    lastReview: '2026-01-01T10:10:00.000Z',
    reps: 2,
    lapses: 1,
  });
});

test('ratings given at once all count', async () => {
  await writeSession('lecture');
  const keys = Array.from({ length: 10 }, (_, number) => `primary/flashcards/a${number}`);
  await Promise.all(keys.map((key) => gradeStudyItem('lecture', key, 3)));
  expect(Object.keys((await readReviewState('lecture')).items)).toEqual(keys);
});

test('a damaged schedule can still be found after the next rating', async () => {
  const folder = await writeSession('lecture', {}, { 'review-state.json': '{"items": ' });
  expect((await readReviewState('lecture')).items).toEqual({});
  await gradeStudyItem('lecture', 'primary/flashcards/a0', 3);
  const kept = (await readdir(folder)).find((name) => name.startsWith('review-state.json.invalid'));
  expect(await readFile(join(folder, kept!), 'utf8')).toBe('{"items": ');
});

test('a time edited by hand that is none does not stop a card', async () => {
  const folder = await writeSession('lecture');
  await gradeStudyItem('lecture', 'k', 3);
  const path = join(folder, 'review-state.json');
  const text = await readFile(path, 'utf8');
  await writeFile(path, text.replace(/"lastReview": ".*"/, '"lastReview": "yesterday"'));
  expect(await gradeStudyItem('lecture', 'k', 3)).toMatchObject({ reps: 2 });
});
