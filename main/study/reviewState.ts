import { join } from 'node:path';
import { z } from 'zod';
import { parseJson } from '../../shared/sessionFiles';
import { changeJson, sessionDir } from '../store/foundations';
import { readKept } from '../store/keptFiles';
import { fsrsNext, type Rating } from './fsrs';

export const REVIEW_STATE_FILENAME = 'review-state.json';
export const REVIEW_STATE_SCHEMA_VERSION = 1;

export const ReviewItemState = z.object({
  // Both are ISO times.
  due: z.string().min(1),
  stability: z.number().positive(),
  difficulty: z.number().min(1).max(10),
  reps: z.int().nonnegative(),
  // Times that a card once known was forgotten.
  lapses: z.int().nonnegative(),
  lastReview: z.string().min(1),
});
export type ReviewItemState = z.infer<typeof ReviewItemState>;

/** Cards that were never rated have no entry; those that are gone keep theirs. */
export const ReviewStateFile = z.object({
  schemaVersion: z.literal(REVIEW_STATE_SCHEMA_VERSION),
  sessionId: z.string().min(1),
  items: z.record(z.string(), ReviewItemState),
});
export type ReviewStateFile = z.infer<typeof ReviewStateFile>;

/** Names a card within its session. */
export function reviewItemKey(
  extractionId: string,
  artifactTypeId: string,
  itemId: string,
): string {
  return `${extractionId}/${artifactTypeId}/${itemId}`;
}

/** Empty when there is no file that can be read. Callers share the record and don't change it. */
export async function readReviewState(sessionId: string): Promise<ReviewStateFile> {
  const path = pathOf(sessionId);
  const parse = (text: string) => parseJson(REVIEW_STATE_FILENAME, ReviewStateFile, text);
  return readKept(path, parse).catch(() => emptyState(sessionId));
}

/** Records one rating and plans the next review. */
export async function gradeStudyItem(
  sessionId: string,
  itemKey: string,
  rating: Rating,
): Promise<ReviewItemState> {
  const { items } = await changeJson(
    pathOf(sessionId),
    ReviewStateFile,
    () => emptyState(sessionId),
    (file) => {
      const next = nextReviewState(file.items[itemKey], rating, new Date());
      return { ...file, items: { ...file.items, [itemKey]: next } };
    },
  );
  return items[itemKey]!;
}

const MINUTE_MS = 60_000;
const DAY_MS = 86_400_000;

export function nextReviewState(
  previous: ReviewItemState | undefined,
  rating: Rating,
  now: Date,
): ReviewItemState {
  // A file edited by hand can hold a time that is none.
  const elapsedMs = previous ? now.getTime() - Date.parse(previous.lastReview) || 0 : 0;
  const { intervalMinutes, ...memory } = fsrsNext(previous, rating, elapsedMs / DAY_MS);
  return {
    due: new Date(now.getTime() + intervalMinutes * MINUTE_MS).toISOString(),
    ...memory,
    reps: (previous?.reps ?? 0) + 1,
    lapses: (previous?.lapses ?? 0) + (previous && rating === 1 ? 1 : 0),
    lastReview: now.toISOString(),
  };
}

function pathOf(sessionId: string): string {
  return join(sessionDir(sessionId), REVIEW_STATE_FILENAME);
}

function emptyState(sessionId: string): ReviewStateFile {
  return { schemaVersion: REVIEW_STATE_SCHEMA_VERSION, sessionId, items: {} };
}
