import { expect, test } from 'vitest';
import {
  afterFailure,
  afterGrade,
  afterStep,
  type ReviewCard,
  startReview,
  withNote,
} from './review';

const cards: ReviewCard[] = ['a', 'b', 'c'].map((id) => ({
  id,
  front: id,
  back: '',
  sessionId: 's',
  itemKey: `primary/flashcards/${id}`,
}));

test('a card that was not remembered comes back last, with the note it got meanwhile', () => {
  let review = startReview(cards);
  review = afterGrade(review, 3);
  review = withNote(afterGrade(review, 1), cards[1]!, 'mnemonic');
  expect(review.order.map(({ id }) => id)).toEqual(['a', 'b', 'c', 'b']);
  review = afterGrade(review, 4);
  expect(review.order[review.position]).toMatchObject({ id: 'b', note: 'mnemonic' });
  review = afterGrade(review, 3);
  expect(review).toMatchObject({ position: 4, reviewed: 4 });
  expect(afterGrade(review, 1)).toBe(review);
});

test('a card whose grade was not kept comes back once', () => {
  const last = afterGrade(afterGrade(afterGrade(startReview(cards), 3), 3), 3);
  const again = afterFailure(last, cards[2]!);
  expect(again).toMatchObject({ order: [...cards, cards[2]], position: 3, reviewed: 2 });
  const forgotten = afterFailure(afterGrade(startReview(cards), 1), cards[0]!);
  expect(forgotten.order).toEqual([...cards, cards[0]]);
});

test('looking through cards ends at the first and at the last', () => {
  const first = startReview(cards.slice(0, 2));
  const last = afterStep({ ...first, isTurned: true }, 1);
  expect(last).toMatchObject({ position: 1, isTurned: false, reviewed: 0 });
  expect(afterStep(last, 1)).toBe(last);
  expect(afterStep(first, -1)).toBe(first);
});
