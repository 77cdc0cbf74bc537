import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { QuizQuestionWire } from '../../../shared/records';
import { invoke } from '../../data/bridge';
import { createQuizRun, type QuizRunConfig, type QuizScope } from './quizRun';
import { chartPlaces } from './ScoreChart';

vi.mock('../../data/bridge');

/** Requests wait here until the test answers them. */
interface Request {
  channel: string;
  input: Record<string, unknown>;
  answer(reply: unknown): Promise<void>;
  fail(message: string): Promise<void>;
}
let requests: Request[] = [];
beforeEach(() => {
  requests = [];
  vi.mocked(invoke).mockImplementation((channel, input) => {
    let settle: (reply: Promise<never>) => void;
    const reply = new Promise<never>((resolve) => {
      settle = resolve;
    });
    const settleWith = (outcome: Promise<unknown>) => {
      settle(outcome as Promise<never>);
      return nextTurn();
    };
    requests.push({
      channel,
      input,
      answer: (answer) => settleWith(Promise.resolve(answer)),
      fail: (message) => settleWith(Promise.reject(new Error(message))),
    });
    return reply;
  });
});
const ends: (() => void)[] = [];
afterEach(() => {
  for (const end of ends.splice(0)) end();
});

const session: QuizScope = {
  kind: 'session',
  sessionId: 's1',
  extractionId: 'primary',
  lensId: 'student',
};

function begin(config: Partial<QuizRunConfig> = {}, scope: QuizScope = session) {
  const run = createQuizRun({ scope, config: { count: 10, endless: false, ...config } });
  ends.push(run.start());
  return run;
}

/** Questions with the ids that every answer of the main process begins with. */
function batch(...texts: string[]): { questions: QuizQuestionWire[] } {
  const options = ['a', 'b', 'c', 'd'];
  return {
    questions: texts.map((question, number) => ({
      id: `q${number}`,
      kind: 'mcq',
      question,
      options,
      correctIndex: 0,
    })),
  };
}
const open = { id: 'q0', kind: 'open', question: 'Why?', expectedAnswer: 'So' };
const texts = (run: ReturnType<typeof begin>) =>
  run.get().queue.map(({ question }) => question.question);

test('the first question shows with the first batch, and no question comes twice', async () => {
  const run = begin();
  expect(requests[0]).toMatchObject({
    channel: 'quiz:generate',
    input: { sessionId: 's1', count: 10 },
  });
  await requests[0]!.answer(batch('1', '2', '3', '4', '5'));
  expect(run.get()).toMatchObject({ phase: 'question', index: 0 });
  expect(requests[1]!.input).toMatchObject({
    count: 5,
    excludeQuestions: ['1', '2', '3', '4', '5'],
  });
  await requests[1]!.answer(batch('5', '6', '7'));
  expect(texts(run)).toEqual(['1', '2', '3', '4', '5', '6', '7']);
  expect(new Set(run.get().queue.map(({ question }) => question.id)).size).toBe(7);
});

test('a wrong answer brings one deeper question, three places later', async () => {
  const run = begin({ count: 5 });
  await requests[0]!.answer(batch('1', '2', '3', '4', '5'));
  run.answerMcq(2);
  expect(run.get()).toMatchObject({ phase: 'feedback', lastGrade: { verdict: 'wrong' } });
  expect(requests[1]!.input).toMatchObject({
    count: 1,
    focusConcept: '1\nQuestion: 1\nThe student answered: c',
  });
  await requests[1]!.answer(batch('deeper'));
  expect(texts(run)).toEqual(['1', '2', '3', 'deeper', '4', '5']);
  expect(run.get()).toMatchObject({ followUpQueued: true });
  run.next();
  run.answerMcq(0);
  run.next();
  run.answerMcq(0);
  run.next();
  expect(run.get().queue[run.get().index]).toMatchObject({ followUpOf: 'q0' });
  run.answerMcq(1);
  expect(requests).toHaveLength(2);
});

test('a question from all over the space is gone into in its own lecture', async () => {
  const run = begin({ count: 2 }, { kind: 'space', space: 'study' });
  const { questions } = batch('1', '2');
  await requests[0]!.answer({ questions: [{ ...questions[0], sessionId: 's7' }, questions[1]] });
  run.answerMcq(1);
  expect(requests[1]).toMatchObject({
    channel: 'quiz:generate',
    input: { sessionId: 's7', count: 1 },
  });
  run.next();
  run.answerMcq(1);
  expect(requests).toHaveLength(2);
});

test('an answer that could not be graded can be sent again', async () => {
  const run = begin({ count: 1 });
  await requests[0]!.answer({ questions: [open] });
  void run.answerOpen('Because');
  expect(run.get().phase).toBe('grading');
  await requests[1]!.fail('llm-slow');
  expect(run.get()).toMatchObject({ phase: 'question', error: new Error('llm-slow'), answers: [] });
  void run.answerOpen('Because');
  await requests[2]!.answer({ scorePct: 50, verdict: 'partial', feedback: 'Half of it' });
  expect(run.get()).toMatchObject({ phase: 'feedback', answers: [{ scorePct: 50 }] });
});

test('two failed batches end the wait: without questions in an error, else in the results', async () => {
  const empty = begin();
  await requests[0]!.answer({ questions: [] });
  await requests[1]!.fail('llm-server-down');
  expect(empty.get()).toMatchObject({ phase: 'error', error: new Error('llm-server-down') });
  expect(requests).toHaveLength(2);

  const begun = begin();
  await requests[2]!.answer(batch('1'));
  begun.answerMcq(0);
  begun.next();
  expect(begun.get().phase).toBe('generating');
  await requests[3]!.fail('llm-slow');
  await requests[4]!.fail('llm-slow');
  expect(begun.get().phase).toBe('results');
});

test('a quiz that is stopped keeps the answers so far, once; after a failure when asked again', async () => {
  const run = begin({ endless: true });
  await requests[0]!.answer(batch(...'abcdefghijk'));
  expect(requests[0]!.input.count).toBe(11);
  for (const option of [0, 0, 1]) {
    run.answerMcq(option);
    if (option === 0) run.next();
  }
  run.finish();
  run.finish();
  const saved = requests.filter(({ channel }) => channel === 'quiz:saveAttempt');
  expect(saved).toHaveLength(1);
  expect(saved[0]!.input).toMatchObject({
    attempt: { extractionId: 'primary', total: 3, correct: 2, questionCount: 0, scorePct: 66.7 },
  });
  await saved[0]!.fail('ENOSPC');
  expect(run.get()).toMatchObject({ phase: 'results', saveError: new Error('ENOSPC') });
  run.saveAgain();
  expect(requests.at(-1)!.input).toEqual(saved[0]!.input);
  await requests.at(-1)!.answer({ ok: true });
  expect(run.get().saveError).toBeNull();
});

test('what arrives after the window of a quiz was closed changes nothing', async () => {
  const run = createQuizRun({ scope: session, config: { count: 5, endless: false } });
  run.start()();
  await requests[0]!.answer(batch('1', '2'));
  expect(run.get()).toMatchObject({ phase: 'generating', queue: [] });
  expect(requests).toHaveLength(1);
});

test('scores stand evenly on the chart, a single one in the middle', () => {
  const scores = [50, 80, 100].map((scorePct) => ({ scorePct }));
  const places = chartPlaces(scores, 120).map(({ x, y }) => [x, Math.round(y * 10) / 10]);
  expect(places).toEqual([
    [30, 55],
    [211, 26.8],
    [392, 8],
  ]);
  expect(chartPlaces([{ scorePct: 0 }], 160)).toEqual([{ x: 211, y: 142 }]);
});
