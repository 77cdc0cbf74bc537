import type { CardMedia, CardSource } from '../../../shared/cardSources';
import type { StudyCard } from '../../../shared/contracts/study';

/** A card to be studied. With a session and a key in it, it can be graded; any other is only looked at. */
export interface ReviewCard extends CardMedia, CardSource {
  id: string;
  front: string;
  back: string;
  note?: string;
  sessionId?: string;
  /** "<extractionId>/<artifactTypeId>/<itemId>" */
  itemKey?: string;
  sessionTitle?: string;
}

export function reviewCardOf({ status: _, ...card }: StudyCard): ReviewCard {
  return { id: card.itemKey, ...card };
}

/** Again, hard, good, easy. */
export type Rating = 1 | 2 | 3 | 4;

/** A way through some cards. It is over once `position` has passed the last of them. */
export interface Review {
  order: ReviewCard[];
  position: number;
  isTurned: boolean;
  /** How many grades were given; a card that comes back counts anew. */
  reviewed: number;
}

export function startReview(cards: ReviewCard[]): Review {
  return { order: [...cards], position: 0, isTurned: false, reviewed: 0 };
}

export function isGradable(card: ReviewCard): card is ReviewCard & GradableCard {
  return Boolean(card.sessionId && card.itemKey);
}

export type GradableCard = Required<Pick<ReviewCard, 'sessionId' | 'itemKey'>>;

/** The card is the same one when it comes back. */
export function keyOf({ itemKey, sessionId, id }: ReviewCard): string {
  return itemKey ? `${sessionId} ${itemKey}` : id;
}

/** What wasn't remembered comes back at the end. */
export function afterGrade(review: Review, rating: Rating): Review {
  const { order, position, reviewed } = review;
  const card = order[position];
  if (!card) return review;
  return {
    order: rating === 1 ? [...order, card] : order,
    position: position + 1,
    isTurned: false,
    reviewed: reviewed + 1,
  };
}

/** What was answered, but not kept, comes back too. */
export function afterFailure(review: Review, card: ReviewCard): Review {
  const { order, position, reviewed } = review;
  const isAhead = order.slice(position).some((one) => keyOf(one) === keyOf(card));
  return { ...review, order: isAhead ? order : [...order, card], reviewed: reviewed - 1 };
}

export function afterStep(review: Review, step: 1 | -1): Review {
  const position = review.position + step;
  if (position < 0 || position >= review.order.length) return review;
  return { ...review, position, isTurned: false };
}

/** Also on the card that waits to come back. */
export function withNote(review: Review, card: ReviewCard, note: string): Review {
  const order = review.order.map((one) => (keyOf(one) === keyOf(card) ? { ...one, note } : one));
  return { ...review, order };
}
