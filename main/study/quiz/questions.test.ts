import { expect, test } from 'vitest';
import { findRecords } from '../../ai/modelRecords';
import { questionRecord, shuffleOptions } from './questions';

const mcq = { kind: 'mcq', question: 'Why?', options: ['a', 'b', 'c', 'd'], correctIndex: 2 };

test.each([
  { given: 'four options', item: mcq, accepted: true },
  { given: 'an index as a broken number', item: { ...mcq, correctIndex: '2.7' }, accepted: true },
  { given: 'a blank among five options', item: { ...mcq, options: ['', 'a', 'b', 'c', 'd'] } },
  { given: 'a blank option', item: { ...mcq, options: ['a', ' ', 'c', 'd'] } },
  { given: 'the same option twice', item: { ...mcq, options: ['a', 'b', 'c', 'a'] } },
  { given: 'an index beyond the options', item: { ...mcq, correctIndex: 4 } },
  { given: 'no right answer', item: { ...mcq, correctIndex: undefined } },
  { given: 'an open question without an answer', item: { kind: 'open', question: 'Why?' } },
])('a question with $given is asked: $accepted', ({ item, accepted = false }) => {
  const found = findRecords(JSON.stringify([item]), questionRecord(true));
  expect(found?.length ?? 0).toBe(accepted ? 1 : 0);
  if (accepted) expect(found![0]).toMatchObject({ correctIndex: 2 });
});

test('the right answer moves with its option', () => {
  const question = { ...mcq, id: 'q0', kind: 'mcq' as const };
  const places = new Set<number>();
  for (let round = 0; round < 50; round++) {
    const { options, correctIndex } = shuffleOptions(question);
    expect(options![correctIndex!]).toBe('c');
    places.add(correctIndex!);
  }
  expect(places.size).toBeGreaterThan(1);
});
