import { isDeepStrictEqual } from 'node:util';
import { GamificationProfile, withDateOf } from '../../../shared/gamification';
import { FolderQuizAttemptWire, QuizAttemptWire } from '../../../shared/records';
import { isMissing } from '../../core/files';
import { emitEvent } from '../../core/ipc';
import { SESSION_ID_RE } from '../../store/foundations';
import { readSession } from '../../store/sessions';
import { applyRemoteProfile } from '../../study/gamification';
import { MOBILE_CARDS_SESSION_ID } from '../../study/ownCards';
import {
  appendFolderQuizAttempt,
  appendQuizAttempt,
  readFolderQuizAttempts,
  readQuizAttempts,
} from '../../study/quiz/attempts';
import {
  applyFolderQuizAttemptToReviewState,
  applyQuizAttemptToReviewState,
} from '../../study/quiz/cardRatings';
import { queuePulledRecordings } from '../phoneRecordings';
import { applyPhoneCards } from './phoneCards';
import { sendAgain } from './state';
import type { SyncItem } from './transport';

/**
 * Takes in what the phone has sent. Anything else, such as this computer's own files coming back, is
 * left alone, and nothing is ever deleted here. What can't be stored fails the page, so that it comes
 * again; taking it in twice does no harm.
 */
export async function applyPulled(items: SyncItem[]): Promise<void> {
  await queuePulledRecordings(items);
  for (const item of items) {
    const { kind, id, data, deleted } = item;
    if (deleted) continue;
    if (kind === 'gamification') await applyProfile(item);
    if (kind === 'flashcard' && id.startsWith(`${MOBILE_CARDS_SESSION_ID}/`)) {
      await applyPhoneCards(data);
    }
    if (kind === 'quizAttempt') await applyPhoneQuizAttempt(id, data);
  }
}

/** Every device sends its own over that of the others, which may have earned more. */
async function applyProfile(item: SyncItem): Promise<void> {
  const { data: sent } = GamificationProfile.safeParse(item.data);
  if (!sent) return;
  const { profile } = await applyRemoteProfile(sent);
  if (!isDeepStrictEqual(withDateOf(profile, sent), sent)) await sendAgain(item);
}

/** Rates the matching cards as well. Its XP comes with the phone's profile. */
async function applyPhoneQuizAttempt(id: string, data: unknown): Promise<void> {
  const { data: ofSession } = QuizAttemptWire.safeParse(data);
  if (ofSession && id === `${ofSession.sessionId}/${ofSession.id}`) {
    return applySessionAttempt(ofSession);
  }
  const { data: ofFolder } = FolderQuizAttemptWire.safeParse(data);
  if (ofFolder && id === `folder:${ofFolder.folderId}/${ofFolder.id}`) {
    return applyFolderAttempt(ofFolder);
  }
}

async function applySessionAttempt(attempt: QuizAttemptWire): Promise<void> {
  const { sessionId } = attempt;
  if (!SESSION_ID_RE.test(sessionId) || !(await hasSession(sessionId))) return;
  const { attempts } = await readQuizAttempts(sessionId);
  if (attempts.some(({ id }) => id === attempt.id)) return;
  await appendQuizAttempt(sessionId, attempt);
  void showWhen(applyQuizAttemptToReviewState(sessionId, attempt));
}

async function applyFolderAttempt(attempt: FolderQuizAttemptWire): Promise<void> {
  const { folderId } = attempt;
  if (!SESSION_ID_RE.test(folderId)) return;
  const { attempts } = await readFolderQuizAttempts(folderId);
  if (attempts.some(({ id }) => id === attempt.id)) return;
  await appendFolderQuizAttempt(folderId, attempt);
  void showWhen(applyFolderQuizAttemptToReviewState(folderId, attempt));
}

function hasSession(sessionId: string): Promise<boolean> {
  return readSession(sessionId).then(
    () => true,
    (error) => !isMissing(error),
  );
}

/** The cards are rated in the background. */
async function showWhen(rated: Promise<void>): Promise<void> {
  await rated.catch((error) => console.warn(`[sync] quiz→review-state update failed: ${error}`));
  emitEvent('study:changed', {});
}
