import { codeOf } from '../../../shared/failures';
import type { Space } from '../../../shared/session';
import { extractionOutputLanguage, PRIMARY_EXTRACTION_ID } from '../../store/readings';
import { listSessionMeta } from '../../store/sessions';
import { readQuizBank } from './banks';
import { clampCount, languageVars, nothingToQuiz, type Quiz, readyQuiz } from './generation';
import { askable, distinct, type QuizQuestion, shuffled } from './questions';
import {
  FAST_FIRST_BATCH,
  generateQuizQuestions,
  type QuizRequest,
  readSpoken,
} from './sessionQuiz';

/** From so many sessions a quiz is mixed enough. */
const SESSIONS_FOR_MIX = 12;

/**
 * Multiple-choice questions from all over a space. The answer comes as soon as one session has some:
 * whoever wants more asks again.
 */
export async function generateSpaceQuizQuestions(
  space: Space,
  { count, excludeQuestions, outputLanguage }: Omit<QuizRequest, 'focusConcept' | 'includeOpen'>,
): Promise<Quiz> {
  const wanted = { count: clampCount(count), excludeQuestions, includeOpen: false };
  const sessions = (await listSessionMeta()).filter((session) => session.space === space);
  if (sessions.length === 0) throw nothingToQuiz('no sessions to quiz on in this space');

  const found: QuizQuestion[] = [];
  const withoutBank: string[] = [];
  const exhausted: string[] = [];
  let sources = 0;
  for (const { id } of shuffled(sessions)) {
    if (found.length >= wanted.count && sources >= SESSIONS_FOR_MIX) break;
    const bank = await readQuizBank({ sessionId: id, extractionId: PRIMARY_EXTRACTION_ID });
    const ready = askable(bank?.questions ?? [], wanted);
    if (!bank) withoutBank.push(id);
    else if (ready.length === 0 || !(await isInLanguage(id, bank.outputLanguage, outputLanguage))) {
      exhausted.push(id);
    } else {
      found.push(...ready);
      sources++;
    }
  }
  if (found.length > 0) return readyQuiz(distinct(found), wanted.count, 'pooled', 'session-bank');

  for (const id of [...withoutBank, ...exhausted]) {
    try {
      const { questions } = await generateQuizQuestions(id, {
        ...wanted,
        count: Math.min(wanted.count, FAST_FIRST_BATCH),
        outputLanguage,
      });
      return readyQuiz(questions, wanted.count, 'space', 'mixed');
    } catch (error) {
      // The next session may hold more; the next answer of a model that fails is no better.
      if (codeOf(error) !== 'nothing-to-quiz') throw error;
    }
  }
  throw nothingToQuiz('could not generate any questions for this space');
}

/** Whether a quiz on this session alone would be in the bank's language too. */
async function isInLanguage(
  sessionId: string,
  bankLanguage: string,
  outputLanguage?: string,
): Promise<boolean> {
  const chosen = await extractionOutputLanguage(sessionId, PRIMARY_EXTRACTION_ID, outputLanguage);
  const { resolvedLang } = await languageVars(await readSpoken(sessionId), chosen);
  return resolvedLang === bankLanguage;
}
