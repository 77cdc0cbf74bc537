import { expect, test } from 'vitest';
import type { StudyGroup } from '../../../shared/contracts/folders';
import {
  bucketsOf,
  buildLectureStats,
  estimateStudyMin,
  relatedFor,
  type StudyItem,
  strongest,
  weakest,
} from './course';

const item = (given: Partial<StudyItem>): StudyItem => ({
  id: 's1-primary-a0',
  fields: {},
  sessionId: 's1',
  sessionTitle: 'Tides',
  ...given,
});

test('related is what was said at the same moment, whatever its number in its own list', () => {
  const topic = item({ atSec: 100, sources: ['u1'] });
  const groups: StudyGroup[] = [
    { artifactTypeId: 'topics', items: [topic, item({ id: 's1-primary-a1', atSec: 100 })] },
    {
      artifactTypeId: 'flashcards',
      items: [
        item({ atSec: 220 }),
        item({ id: 'far', atSec: 221 }),
        item({ id: 'cited', atSec: 900, sources: ['u0', 'u1'] }),
        item({ id: 'elsewhere', atSec: 100, sessionId: 's2' }),
        item({ id: 'nowhere' }),
      ],
    },
  ];
  expect(relatedFor(topic, 'topics', groups).map(({ item }) => item.id)).toEqual([
    's1-primary-a0',
    'cited',
  ]);
});

test('lectures stand in the order of their items, with what each holds and takes', () => {
  const items = (count: number, sessionId: string) =>
    Array.from({ length: count }, () => item({ sessionId }));
  const lectures = buildLectureStats([
    { artifactTypeId: 'topics', items: [...items(1, 's2'), ...items(10, 's1')] },
    { artifactTypeId: 'flashcards', items: [...items(1, 's1'), ...items(24, 's2')] },
  ]);
  expect(lectures.map(({ sessionId, counts }) => [sessionId, ...counts])).toEqual([
    ['s2', ['topics', 1], ['flashcards', 24]],
    ['s1', ['topics', 10], ['flashcards', 1]],
  ]);
  expect(lectures.map(({ counts }) => estimateStudyMin(counts))).toEqual([20, 10]);
});

test('the four parts of a deck are all of it', () => {
  const counts = { due: 2, new: 20, later: 10, fading: 4, total: 40 };
  expect(Object.fromEntries(bucketsOf(counts))).toEqual({ strong: 6, fading: 4, due: 2, new: 28 });
});

test('a concept is weak or strong by its exact average', () => {
  const scores = [2, 40, 50, 60, 74.6, 75, 80, 99];
  const concepts = scores.map((avgScorePct) => ({
    concept: `${avgScorePct}`,
    attempts: 1,
    avgScorePct,
    lastAt: '',
  }));
  const shown = (list: typeof concepts) => list.map(({ avgScorePct }) => avgScorePct);
  expect(shown(weakest(concepts))).toEqual([2, 40, 50, 60]);
  expect(shown(strongest(concepts))).toEqual([99, 80, 75]);
});
