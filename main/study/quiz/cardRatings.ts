import type {
  FolderQuizAttemptWire,
  QuizAnswerRecordWire,
  QuizAttemptWire,
  QuizVerdictWire,
} from '../../../shared/records';
import { resolveFolderMembers } from '../../store/folderMembers';
import { gradeStudyItem } from '../reviewState';
import { type Card, cardsOf, cardTypeIds } from '../studyCards';

/** "Easy" is the learner's own to say. */
const RATINGS = { correct: 3, partial: 2, wrong: 1 } as const satisfies Record<
  QuizVerdictWire,
  number
>;

/** What a quiz shows about a concept counts for the reading's flashcards on it too. */
export async function applyQuizAttemptToReviewState(
  sessionId: string,
  { extractionId, answers }: QuizAttemptWire,
): Promise<void> {
  await rateCards(sessionId, answers, ({ itemKey }) => itemKey.startsWith(`${extractionId}/`));
}

/** For the cards of all lectures, in whatever reading. */
export async function applyFolderQuizAttemptToReviewState(
  folderId: string,
  { answers }: FolderQuizAttemptWire,
): Promise<void> {
  for (const { sessionId } of await resolveFolderMembers(folderId)) {
    await rateCards(sessionId, answers, () => true);
  }
}

async function rateCards(
  sessionId: string,
  answers: QuizAnswerRecordWire[],
  isMeant: (card: Card) => boolean,
): Promise<void> {
  const known = answers.filter(({ question }) => question.concept);
  if (known.length === 0) return;
  const { cards } = await cardsOf({ sessionId }, await cardTypeIds());
  const meant = cards.filter(isMeant);
  for (const { question, verdict } of known) {
    for (const { itemKey, front } of meant) {
      if (conceptMatchesFront(question.concept!, front)) {
        await gradeStudyItem(sessionId, itemKey, RATINGS[verdict]);
      }
    }
  }
}
/** A shorter text would stand in too many others. */
const SHORTEST_INSIDE = 4;

export function conceptMatchesFront(concept: string, front: string): boolean {
  const [a, b] = [concept, front].map((text) => text.toLowerCase().replace(/\s+/g, ' ').trim());
  if (!a || !b) return false;
  return (
    a === b ||
    (a.length >= SHORTEST_INSIDE && b.includes(a)) ||
    (b.length >= SHORTEST_INSIDE && a.includes(b))
  );
}
