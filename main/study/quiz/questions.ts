import { z } from 'zod';
import type { QuizQuestionWire } from '../../../shared/records';
import { cut } from '../../store/foundations';

export type QuizQuestion = QuizQuestionWire;

const QUESTION_KEY_CHARS = 160;
const MOST_SOURCES = 3;
const OPTIONS = 4;

/** A question as the model writes it, and what of it can be asked. */
export function questionRecord(includeOpen: boolean) {
  return z
    .object({
      kind: z.enum(includeOpen ? ['mcq', 'open'] : ['mcq']),
      question: z.string().min(1).max(2048),
      // Blank ones count too: without them `correctIndex` would point at another option.
      options: z.array(z.string().max(512)).optional(),
      correctIndex: z.number().optional(),
      expectedAnswer: z.string().max(2048).optional(),
      explanation: z.string().max(2048).optional(),
      concept: z.string().max(256).optional(),
      sources: z.array(z.string().min(1).max(64)).optional(),
    })
    .transform(({ options, correctIndex, expectedAnswer, sources, ...asked }, context) => {
      const cited = sources?.length ? { sources: sources.slice(0, MOST_SOURCES) } : {};
      if (asked.kind === 'open') {
        if (expectedAnswer) return { ...asked, expectedAnswer, ...cited };
      } else if (options && isChoice(options, correctIndex)) {
        return { ...asked, options, correctIndex: Math.floor(correctIndex), ...cited };
      }
      context.addIssue('no question that can be answered');
      return z.NEVER;
    });
}

function isChoice(options: string[], correctIndex = -1): correctIndex is number {
  const texts = new Set(options.filter((option) => option.trim()));
  return (
    options.length === OPTIONS &&
    texts.size === OPTIONS &&
    correctIndex >= 0 &&
    correctIndex < OPTIONS
  );
}

/** Of two questions with the same key, one is asked. */
export function qKey(text: string): string {
  return text.trim().toLowerCase().slice(0, QUESTION_KEY_CHARS);
}

/** Each question once, the first of its kind. */
export function distinct(questions: QuizQuestion[]): QuizQuestion[] {
  const known = new Map<string, QuizQuestion>();
  for (const question of questions) {
    const key = qKey(question.question);
    if (!known.has(key)) known.set(key, question);
  }
  return [...known.values()];
}

/** Those that may be asked now. */
export function askable(
  questions: QuizQuestion[],
  { excludeQuestions = [], includeOpen }: { excludeQuestions?: string[]; includeOpen: boolean },
): QuizQuestion[] {
  const asked = new Set(excludeQuestions.map(qKey));
  return questions.filter(
    ({ kind, question }) => (includeOpen || kind === 'mcq') && !asked.has(qKey(question)),
  );
}

/** What a prompt is told not to ask again. */
export function textsOf(questions: QuizQuestion[]): string[] {
  return questions.map(({ question }) => cut(question, 200));
}

/** Puts the options in another order; the right one stays right. */
export function shuffleOptions(question: QuizQuestion): QuizQuestion {
  const { options, correctIndex } = question;
  const right = options?.[correctIndex ?? -1];
  if (!options || right === undefined) return question;
  const mixed = shuffled(options);
  return { ...question, options: mixed, correctIndex: mixed.indexOf(right) };
}

export function shuffled<T>(list: readonly T[]): T[] {
  const mixed = [...list];
  for (let last = mixed.length - 1; last > 0; last--) {
    const other = Math.floor(Math.random() * (last + 1));
    [mixed[last], mixed[other]] = [mixed[other]!, mixed[last]!];
  }
  return mixed;
}
