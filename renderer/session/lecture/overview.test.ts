import { expect, test } from 'vitest';
import { estimateStudyMinutes, latestAttempt, mainTakeaway } from './learning';
import { buildRelationChips } from './relationChips';
import { tabForArtifact } from './studyTabs';

test.each([
  [
    '(Taken from captions.)\n\n## Tides\n- The **current** turns `late`\n',
    'The current turns late',
  ],
  ['# Title\n\n(At sea) Water\n   *runs*  on', 'Water\nruns on'],
  ['# Title\n\n(only a remark)', undefined],
  [null, undefined],
])('the main idea of %j', (summary, idea) => {
  expect(mainTakeaway(summary)).toBe(idea);
});

test('study time comes in steps of five minutes', () => {
  const lecture = { summaryWords: 1000, concepts: 10, flashcards: 20, openQuestions: 3 };
  expect(estimateStudyMinutes(lecture)).toBe(30);
  expect(estimateStudyMinutes({ ...lecture, flashcards: 0, concepts: 0 })).toBe(10);
});

test('of two attempts at one moment the first listed is the latest', () => {
  const attempts = ['2026-01-01', '2026-01-02', '2026-01-02'].map((completedAt, id) => ({
    completedAt,
    id,
  }));
  expect(latestAttempt(attempts)?.id).toBe(1);
});

test('terms are linked from both ends, each way once', () => {
  const relation = (from: string, relation: string, to: string) => ({
    fields: { from, relation, to },
  });
  const chips = buildRelationChips(
    [{ fields: { name: 'Tide' } }],
    [{ fields: { term: 'tide' } }, { fields: { term: 'The “moon”' } }, { fields: { term: 'Sun' } }],
    [
      relation('TIDE', 'related_to', 'sun'),
      relation('Sun', 'related_to', 'Tide'),
      relation('Sun', 'prerequisite_of', 'Tide'),
      relation('Tide', 'prerequisite_of', 'Sun'),
      relation('Tide', 'part_of', 'Unknown'),
      relation('Tide', 'part_of', 'tide'),
    ],
  );
  const target = { targetLabel: 'Sun', targetTypeId: 'key_concepts', targetNorm: 'sun' };
  expect(chips.get('tide')).toEqual([
    { relation: 'related_to', direction: 'out', ...target },
    { relation: 'prerequisite_of', direction: 'in', ...target },
    { relation: 'prerequisite_of', direction: 'out', ...target },
  ]);
  expect(chips.get('sun')).toHaveLength(3);
  expect(chips.get('the moon')).toBeUndefined();
});

test('each kind of item has its tab', () => {
  const types = ['topics', 'concept_relations', 'flashcards', 'tasks', 'formulas'];
  expect(types.map(tabForArtifact)).toEqual([
    'key_concepts',
    'key_concepts',
    'flashcards',
    'explore',
    'explore',
  ]);
});
