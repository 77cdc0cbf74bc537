import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { QuizAttemptWire } from '../../../shared/records';
import type { ModelServer } from '../../../test/standIn/modelServer';
import { generateSummary } from '../../ai/summary';
import { startTestModel } from '../../ai/testModel';
import { patchSettings } from '../../core/settings';
import { addSessionToFolder, createFolder } from '../../store/folders';
import { sessionDir } from '../../store/foundations';
import { writeSession } from '../../store/testSessions';
import { folderConceptMastery } from '../conceptMastery';
import { readReviewState } from '../reviewState';
import { artifact } from '../testArtifacts';
import { appendQuizAttempt, readQuizAttempts } from './attempts';
import { readQuizBank } from './banks';
import { applyQuizAttemptToReviewState, conceptMatchesFront } from './cardRatings';
import { folderMemberSig, generateFolderQuizQuestions, warmFolderQuizBank } from './folderQuiz';
import { gradeOpenAnswer } from './grading';
import type { QuizQuestion } from './questions';
import { generateQuizQuestions, warmQuizBank } from './sessionQuiz';
import { generateSpaceQuizQuestions } from './spaceQuiz';

let model: ModelServer;
beforeAll(async () => {
  model = await startTestModel();
});
afterAll(() => model.stop());
beforeEach(() => patchSettings({ quizOpenQuestions: false }));

/** A lecture with two flashcards and a transcript of three lines. */
function lecture(id: string, space: 'study' | 'business' | 'legal' = 'study') {
  return writeSession(
    id,
    { space },
    {
      'flashcards.json': artifact(id, 'flashcards', [
        { front: `What is a sill, says ${id}?`, back: 'A ridge under water' },
        { front: `What is slack water, says ${id}?`, back: 'Water between two tides' },
      ]),
      'mic/000.webm': 'sound',
      'transcript.json': {
        schemaVersion: 1,
        sessionId: id,
        language: 'en',
        speakers: [{ id: 's', label: 'You' }],
        utterances: ['The tide turns', 'The moon pulls', 'The current slows'].map((text, at) => ({
          id: `u${at}`,
          speakerId: 's',
          startSec: at * 10,
          endSec: at * 10 + 9,
          text: `${text}, says ${id}`,
        })),
      },
    },
  );
}

const reading = (sessionId: string) => ({ sessionId, extractionId: 'primary' });
const textsOf = (questions: QuizQuestion[]) => questions.map(({ question }) => question);
const quizChats = () => model.chats.filter(({ user }) => user.includes('quiz question'));
const rightAnswers = (questions: QuizQuestion[]) =>
  questions.map(({ options, correctIndex }) => options![correctIndex!]);

test('the first quiz begins with a few questions, later ones come from the bank at once', async () => {
  await lecture('fjord');
  const first = await generateQuizQuestions('fjord', { count: 10 });
  expect(first.questions).toHaveLength(5);
  expect(rightAnswers(first.questions)).toContain('A ridge under water');
  const cited = first.questions.find(({ sources }) => sources?.includes('u1'));
  expect(cited).toMatchObject({ seekSec: 10, sessionId: 'fjord' });
  // The bank fills by itself, with questions that weren't asked yet.
  await vi.waitFor(
    async () => expect((await readQuizBank(reading('fjord')))?.questions).toHaveLength(20),
    20_000,
  );

  const chats = quizChats().length;
  const excludeQuestions = textsOf(first.questions);
  const second = await generateQuizQuestions('fjord', { count: 10, excludeQuestions });
  expect(second).toMatchObject({ meta: { modelUsed: 'gemma (bank)', durationMs: 0 } });
  expect(new Set([...textsOf(second.questions), ...excludeQuestions]).size).toBe(15);
  expect(quizChats()).toHaveLength(chats);
});

test('a reading that changes gets new questions, also while old ones are being written', async () => {
  await lecture('changed');
  model.misbehave('slow');
  const old = warmQuizBank('changed');
  await vi.waitFor(() => expect(quizChats().at(-1)?.system).toContain('says changed'), 10_000);
  const cards = artifact('changed', 'flashcards', [{ front: 'What is new?', back: 'This card' }]);
  await writeFile(join(sessionDir('changed'), 'flashcards.json'), JSON.stringify(cards));
  await warmQuizBank('changed', 'primary', { force: true });
  await old;
  const { questions } = (await readQuizBank(reading('changed')))!;
  expect(textsOf(questions)).toContain('What is new?');
  expect(textsOf(questions).join()).not.toContain('sill');
});

test('open questions that were switched off come from no bank', async () => {
  await lecture('open');
  await patchSettings({ quizOpenQuestions: true });
  await warmQuizBank('open');
  expect((await readQuizBank(reading('open')))!.questions.map(({ kind }) => kind)).toContain(
    'open',
  );
  await patchSettings({ quizOpenQuestions: false });
  const { questions } = await generateQuizQuestions('open', { count: 20 });
  expect(new Set(questions.map(({ kind }) => kind))).toEqual(new Set(['mcq']));
});

test('a course asks about a lecture that was added to it', async () => {
  await lecture('one');
  await lecture('two');
  const { id } = await createFolder({
    name: 'Sea',
    kind: 'manual',
    space: 'study',
    sessionIds: ['one'],
  });
  await warmFolderQuizBank(id);
  await addSessionToFolder(id, 'two');
  const first = textsOf((await generateFolderQuizQuestions(id, { count: 10 })).questions);
  expect(first.join()).not.toContain('says two');
  expect(first).toHaveLength(5);
  const more = await generateFolderQuizQuestions(id, { count: 5, excludeQuestions: first });
  expect(textsOf(more.questions).join()).toContain('says two');
  expect(folderMemberSig([{ sessionId: 's2' }, { sessionId: 's1' }])).toBe('2:7c9cfe8e');
});

test('a whole space answers with the first questions there are, and lets other work through', async () => {
  const ids = Array.from({ length: 12 }, (_, number) => `case${number}`);
  for (const id of ids) await lecture(id, 'legal');
  const { questions } = await generateSpaceQuizQuestions('legal', { count: 10 });
  expect(questions).toHaveLength(5);
  const askedAbout = quizChats().flatMap(({ system }) => /says (case\d+)/.exec(system)?.[1] ?? []);
  expect(new Set(askedAbout).size).toBe(1);
  // Not behind questions about all of them.
  const seen = model.chats.length;
  await generateSummary('case0');
  const chats = model.chats.slice(seen).map(({ user }) => user.includes('quiz question'));
  expect(chats.indexOf(false)).toBeLessThan(5);
});

test('an open answer that is half right counts for half, and its flashcard as hard', async () => {
  await lecture('graded');
  const { grade } = await gradeOpenAnswer('graded', {
    question: 'What is a sill?',
    expectedAnswer: 'ridge under deep water',
    userAnswer: 'some ridge in water',
  });
  expect(grade).toEqual({ scorePct: 50, verdict: 'partial', feedback: 'You said: ridge, water' });
  // An answer that nobody could grade is not a wrong one.
  model.misbehave('prose', 'prose');
  const ungraded = gradeOpenAnswer('graded', {
    question: 'a',
    expectedAnswer: 'b',
    userAnswer: 'c',
  });
  await expect(ungraded).rejects.toThrow('llm-failed');

  const attempt = attemptOf('graded', 'qa-1', [['What is a sill', 50]]);
  await applyQuizAttemptToReviewState('graded', attempt);
  const { items } = await readReviewState('graded');
  expect(items).toMatchObject({ 'primary/flashcards/a0': { reps: 1, stability: 1.4003 } });
  expect(Object.keys(items)).toHaveLength(1);
});

test.each([
  ['loop', 'What is a loop?', true],
  ['DNS', 'What does DNS stand for?', false],
  ['DNS', ' dns', true],
  ['The water cycle and evaporation', 'Evaporation', true],
  ['', 'anything', false],
])('"%s" is what "%s" is about: %s', (concept, front, expected) => {
  expect(conceptMatchesFront(concept, front)).toBe(expected);
});

test('no attempt is lost, and a course knows its weak concepts under every name', async () => {
  await lecture('taken');
  const concepts = artifact('taken', 'key_concepts', [{ term: 'Big O' }, { term: 'big-o' }]);
  await writeFile(join(sessionDir('taken'), 'key_concepts.json'), JSON.stringify(concepts));
  const path = join(sessionDir('taken'), 'quiz-attempts.json');
  await writeFile(path, '{"schemaVersion": 1, "attempts": [');
  await Promise.all([
    appendQuizAttempt('taken', attemptOf('taken', 'qa-1', [['big-o', 40]])),
    appendQuizAttempt('taken', attemptOf('taken', 'qa-2', [['Big O', 100]])),
    appendQuizAttempt(
      'taken',
      attemptOf('taken', 'qa-1', [
        ['BIG O', 0],
        ['Tides', 80],
      ]),
    ),
  ]);
  const { attempts } = await readQuizAttempts('taken');
  expect(attempts.map(({ id }) => id)).toEqual(['qa-2', 'qa-1']);
  expect(JSON.parse(await readFile(path, 'utf8')).attempts).toHaveLength(2);

  const { id } = await createFolder({
    name: 'Algorithms',
    kind: 'manual',
    space: 'study',
    sessionIds: ['taken'],
  });
  expect(await folderConceptMastery(id)).toMatchObject([
    { concept: 'Big O', attempts: 2, avgScorePct: 50 },
    { concept: 'Tides', attempts: 1, avgScorePct: 80 },
  ]);
});

function attemptOf(sessionId: string, id: string, answers: [string, number][]): QuizAttemptWire {
  return {
    id,
    scope: 'session',
    ...reading(sessionId),
    lensId: 'student',
    startedAt: '2026-01-01T09:00:00.000Z',
    completedAt: '2026-01-01T09:10:00.000Z',
    endless: false,
    questionCount: 5,
    correct: 0,
    total: answers.length,
    scorePct: 50,
    answers: answers.map(([concept, scorePct], number) => ({
      question: { id: `q${number}`, kind: 'open', question: 'Why?', concept },
      userAnswer: 'Because',
      scorePct,
      verdict: scorePct >= 75 ? 'correct' : scorePct >= 40 ? 'partial' : 'wrong',
    })),
  };
}
