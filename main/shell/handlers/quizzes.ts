import type { QuizAttemptWire } from '../../../shared/records';
import { done, registerHandler } from '../../core/ipc';
import { masteryView } from '../../study/conceptMastery';
import { getCached } from '../../study/folderViewCache';
import { awardForStudyEvent } from '../../study/gamification';
import {
  allQuizAttempts,
  appendFolderQuizAttempt,
  appendQuizAttempt,
  appendSpaceQuizAttempt,
  readQuizAttempts,
} from '../../study/quiz/attempts';
import {
  applyFolderQuizAttemptToReviewState,
  applyQuizAttemptToReviewState,
} from '../../study/quiz/cardRatings';
import { generateFolderQuizQuestions, warmFolderQuizBank } from '../../study/quiz/folderQuiz';
import type { Quiz } from '../../study/quiz/generation';
import { gradeOpenAnswer, gradeOpenAnswerForFolder } from '../../study/quiz/grading';
import { shuffleOptions } from '../../study/quiz/questions';
import { generateQuizQuestions, warmQuizBank } from '../../study/quiz/sessionQuiz';
import { generateSpaceQuizQuestions } from '../../study/quiz/spaceQuiz';

export function registerQuizHandlers(): void {
  registerHandler('quiz:generate', async ({ sessionId, ...request }) =>
    replyWith(await generateQuizQuestions(sessionId, request)),
  );
  registerHandler('quiz:generateFolder', async ({ folderId, ...request }) =>
    replyWith(await generateFolderQuizQuestions(folderId, request)),
  );
  registerHandler('quiz:generateSpace', async ({ space, ...request }) =>
    replyWith(await generateSpaceQuizQuestions(space, request)),
  );
  registerHandler('quiz:warmBank', async ({ sessionId, extractionId, ...options }) => {
    warmQuizBank(sessionId, extractionId, options).catch(() => {});
    return done;
  });
  registerHandler('quiz:warmFolderBank', async ({ folderId, ...options }) => {
    warmFolderQuizBank(folderId, options).catch(() => {});
    return done;
  });

  registerHandler('quiz:gradeOpen', async ({ sessionId = '', folderId, ...answer }) => {
    const { grade } = folderId
      ? await gradeOpenAnswerForFolder(folderId, answer)
      : await gradeOpenAnswer(sessionId, answer);
    return grade;
  });

  registerHandler('quiz:saveAttempt', async ({ sessionId, attempt }) => {
    if (attempt.sessionId !== sessionId) throw new Error('attempt sessionId mismatch');
    await appendQuizAttempt(sessionId, attempt);
    applyQuizAttemptToReviewState(sessionId, attempt).catch((error) =>
      console.error(`[study] quiz→review-state update failed: ${error}`),
    );
    return rewarded('quiz', attempt);
  });
  registerHandler('quiz:saveFolderAttempt', async ({ folderId, attempt }) => {
    if (attempt.folderId !== folderId) throw new Error('attempt folderId mismatch');
    await appendFolderQuizAttempt(folderId, attempt);
    applyFolderQuizAttemptToReviewState(folderId, attempt).catch((error) =>
      console.error(`[study] folder quiz→review-state update failed: ${error}`),
    );
    return rewarded('folderQuiz', attempt);
  });
  registerHandler('quiz:saveSpaceAttempt', async ({ space, attempt }) => {
    if (attempt.space !== space) throw new Error('attempt space mismatch');
    await appendSpaceQuizAttempt(space, attempt);
    return rewarded('quiz', attempt);
  });
  registerHandler('quiz:listAttempts', async ({ sessionId }) => ({
    attempts: (await readQuizAttempts(sessionId)).attempts,
  }));
  registerHandler('quiz:allAttempts', async () => ({ attempts: await allQuizAttempts() }));

  registerHandler('study:conceptMastery', ({ folderId }) => getCached(masteryView, folderId));
}

/** The options change places each time, also when a question comes from a bank. */
function replyWith({ questions, meta: { providerName, modelUsed, durationMs } }: Quiz) {
  return { questions: questions.map(shuffleOptions), providerName, modelUsed, durationMs };
}

async function rewarded(
  kind: 'quiz' | 'folderQuiz',
  { correct, total, answers }: Pick<QuizAttemptWire, 'correct' | 'total' | 'answers'>,
) {
  const verdicts = answers.map(({ verdict }) => verdict);
  const gamification = await awardForStudyEvent({ kind, correct, total, verdicts });
  return { ...done, ...(gamification && { gamification }) };
}
