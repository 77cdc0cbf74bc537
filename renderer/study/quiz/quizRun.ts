import type { ChannelReply } from '../../../shared/contracts';
import type {
  QuizAnswerRecordWire as QuizAnswerRecord,
  QuizQuestionWire as QuizQuestion,
} from '../../../shared/records';
import type { Space } from '../../../shared/session';
import { invoke } from '../../data/bridge';
import { createStore, type Store } from '../../data/createStore';

export type QuizScope =
  | { kind: 'session'; sessionId: string; extractionId: string; lensId: string }
  | { kind: 'folder'; folderId: string }
  | { kind: 'space'; space: Space };

export interface QuizRunConfig {
  /** Questions asked for; without a meaning in endless mode. */
  count: number;
  endless: boolean;
  /** What the learner is weak in, for a course. */
  focusConcepts?: string[];
}

export interface QuizRunOptions {
  scope: QuizScope;
  config: QuizRunConfig;
  /** The language of questions and feedback; the main process chooses when it is absent. */
  genLang?: string;
}

export interface QuizQueueItem {
  question: QuizQuestion;
  /** The question that this one goes deeper into. */
  followUpOf?: string;
}

export type QuizGrade = ChannelReply<'quiz:gradeOpen'>;

export interface QuizRunState {
  phase: 'generating' | 'question' | 'grading' | 'feedback' | 'results' | 'error';
  /** Why there are no questions, or why the answer on screen couldn't be graded. */
  error: unknown;
  queue: QuizQueueItem[];
  index: number;
  answers: QuizAnswerRecord[];
  lastGrade: QuizGrade | null;
  /** Since the last answer. */
  followUpQueued: boolean;
  /** Why the answers of the finished quiz weren't kept. */
  saveError: unknown;
}

/** Questions kept ready beyond the one on screen, in endless mode. */
const ENDLESS_BATCH_SIZE = 10;
const ENDLESS_HARD_CAP = 200;
const MOST_AT_ONCE = 20;
const MOST_EXCLUDED = 80;
const EXCLUDED_CHARS = 200;
const MOST_FAILURES = 2;
const FOLLOW_UP_DISTANCE = 3;
const FOCUS_CHARS = 1024;
const ANSWER_CHARS = 4096;
const MOST_ANSWERS = 500;

export interface QuizRun extends Pick<Store<QuizRunState>, 'get' | 'subscribe'> {
  /** Begins to ask for questions. Returns the way to end the run: what still arrives then is dropped. */
  start(): () => void;
  answerMcq(optionIndex: number): void;
  /** Sent again after a failure, it is graded again. */
  answerOpen(text: string): Promise<void>;
  next(): void;
  /** Ends the quiz with the answers so far, and keeps them. */
  finish(): void;
  /** After a failure. */
  saveAgain(): void;
  /** Settles once the answers of a finished quiz are kept. */
  saved(): Promise<void>;
}

/** One quiz, from its first question to its results. Questions arrive in batches while it runs. */
export function createQuizRun({ scope, config, genLang }: QuizRunOptions): QuizRun {
  const store = createStore<QuizRunState>({
    phase: 'generating',
    error: null,
    queue: [],
    index: 0,
    answers: [],
    lastGrade: null,
    followUpQueued: false,
    saveError: null,
  });
  const change = (changes: Partial<QuizRunState>) => store.set({ ...store.get(), ...changes });
  const startedAt = new Date().toISOString();
  let isOpen = false;
  let isFilling = false;
  let failuresInARow = 0;
  let lastFailure: unknown = null;
  /** The user asked for the next question before it was there. */
  let isWaitingForNext = false;
  let save: (() => Promise<unknown>) | null = null;
  let saving: Promise<void> | null = null;

  const current = () => store.get().queue[store.get().index];

  // ---- Questions

  /** One request at a time, until enough questions are queued or two have failed. */
  async function fill(): Promise<void> {
    while (isOpen && !isFilling && failuresInARow < MOST_FAILURES && !isOver()) {
      const missing = wantedInQueue() - store.get().queue.length;
      if (missing <= 0) return;
      isFilling = true;
      try {
        const questions = await request(Math.min(MOST_AT_ONCE, missing));
        const isEmpty = isOpen && !enqueue(questions);
        failuresInARow = isEmpty ? failuresInARow + 1 : 0;
      } catch (error) {
        failuresInARow++;
        lastFailure = error;
      }
      isFilling = false;
    }
    if (isOpen && failuresInARow === MOST_FAILURES && store.get().phase === 'generating') {
      if (isWaitingForNext) finish();
      else change({ phase: 'error', error: lastFailure });
    }
  }

  function wantedInQueue(): number {
    return config.endless
      ? Math.min(store.get().index + 1 + ENDLESS_BATCH_SIZE, ENDLESS_HARD_CAP)
      : config.count;
  }

  async function request(
    count: number,
    focusConcept?: string,
    about: QuizScope = scope,
  ): Promise<QuizQuestion[]> {
    const asked = store.get().queue.slice(-MOST_EXCLUDED);
    const common = {
      count,
      ...(asked.length > 0 && {
        excludeQuestions: asked.map(({ question }) => question.question.slice(0, EXCLUDED_CHARS)),
      }),
      ...(genLang && { outputLanguage: genLang }),
    };
    const focus = focusConcept ? { focusConcept } : {};
    switch (about.kind) {
      case 'space':
        return (await invoke('quiz:generateSpace', { space: about.space, ...common })).questions;
      case 'folder': {
        const { folderId } = about;
        const { focusConcepts } = config;
        const weak = focusConcepts?.length ? { focusConcepts } : {};
        const input = { folderId, ...common, ...focus, ...weak };
        return (await invoke('quiz:generateFolder', input)).questions;
      }
      case 'session': {
        const { sessionId, extractionId } = about;
        const reading = extractionId === 'primary' ? {} : { extractionId };
        const input = { sessionId, ...reading, ...common, ...focus };
        return (await invoke('quiz:generate', input)).questions;
      }
    }
  }

  /**
   * Puts new questions into the queue, at its end unless they go deeper into one. Their ids are new ones,
   * since those of two answers can be the same. False when all of them were there already.
   */
  function enqueue(questions: QuizQuestion[], followUpOf?: string): boolean {
    const { queue, index } = store.get();
    const known = new Set(queue.map(({ question }) => keyOf(question)));
    const items: QuizQueueItem[] = [];
    for (const question of questions) {
      const key = keyOf(question);
      if (known.has(key)) continue;
      known.add(key);
      const id = `q${queue.length + items.length}`;
      items.push({ question: { ...question, id }, ...(followUpOf && { followUpOf }) });
    }
    if (items.length === 0) return false;
    const place = followUpOf ? Math.min(index + FOLLOW_UP_DISTANCE, queue.length) : queue.length;
    change({ queue: queue.toSpliced(place, 0, ...items) });
    showArrived();
    return true;
  }

  function showArrived(): void {
    const { phase, queue, index } = store.get();
    if (phase !== 'generating') return;
    const next = isWaitingForNext ? index + 1 : index;
    if (queue[next]) showQuestion(next);
  }

  function showQuestion(index: number): void {
    isWaitingForNext = false;
    change({ phase: 'question', index, lastGrade: null, error: null });
  }

  /** After an answer that wasn't right, once for each question. A failure leaves no trace. */
  async function askDeeper({ question }: QuizQueueItem, userAnswer: string): Promise<void> {
    const focus = `${question.concept || question.question}\nQuestion: ${question.question}\nThe student answered: ${userAnswer}`;
    const about = scope.kind === 'space' ? lectureOf(question) : scope;
    if (!about) return;
    let questions = await request(1, focus.slice(0, FOCUS_CHARS), about).catch(() => []);
    // Answers in one's own words are graded by what one lecture or course says.
    if (scope.kind === 'space') questions = questions.filter(({ kind }) => kind === 'mcq');
    if (!isOpen || isOver() || store.get().queue.length >= ENDLESS_HARD_CAP) return;
    if (enqueue(questions.slice(0, 1), question.id)) change({ followUpQueued: true });
  }

  // ---- Answers

  function record(userAnswer: string, grade: QuizGrade): void {
    const item = current()!;
    const { scorePct, verdict, feedback } = grade;
    const answer: QuizAnswerRecord = {
      question: item.question,
      userAnswer: userAnswer.slice(0, ANSWER_CHARS),
      scorePct,
      verdict,
      ...(feedback && { feedback }),
      ...(item.followUpOf && { followUpOf: item.followUpOf }),
    };
    change({
      phase: 'feedback',
      answers: [...store.get().answers, answer],
      lastGrade: grade,
      followUpQueued: false,
    });
    if (verdict !== 'correct' && !item.followUpOf) void askDeeper(item, userAnswer);
    void fill();
  }

  function answerMcq(optionIndex: number): void {
    const { question } = current() ?? {};
    if (store.get().phase !== 'question' || question?.kind !== 'mcq') return;
    const isRight = optionIndex === question.correctIndex;
    record(question.options?.[optionIndex] ?? String(optionIndex), {
      scorePct: isRight ? 100 : 0,
      verdict: isRight ? 'correct' : 'wrong',
      feedback: '',
    });
  }

  async function answerOpen(text: string): Promise<void> {
    const { question } = current() ?? {};
    if (store.get().phase !== 'question' || question?.kind !== 'open') return;
    change({ phase: 'grading', error: null });
    // The user may have stopped meanwhile.
    const isAwaited = () => isOpen && store.get().phase === 'grading';
    try {
      const grade = await invoke('quiz:gradeOpen', {
        ...(scope.kind === 'folder' && { folderId: scope.folderId }),
        ...(scope.kind === 'session' && { sessionId: scope.sessionId }),
        question: question.question,
        expectedAnswer: question.expectedAnswer ?? '',
        userAnswer: text,
        ...(genLang && { outputLanguage: genLang }),
      });
      if (isAwaited()) record(text, grade);
    } catch (error) {
      if (isAwaited()) change({ phase: 'question', error });
    }
  }

  function next(): void {
    const { phase, queue, index, answers } = store.get();
    if (phase !== 'feedback') return;
    const isMoreWanted = config.endless
      ? queue.length < ENDLESS_HARD_CAP
      : answers.length < config.count;
    if (queue[index + 1]) {
      showQuestion(index + 1);
    } else if (isMoreWanted && failuresInARow < MOST_FAILURES) {
      isWaitingForNext = true;
      change({ phase: 'generating' });
    } else {
      finish();
    }
    void fill();
  }

  // ---- The end

  function isOver(): boolean {
    return ['results', 'error'].includes(store.get().phase);
  }

  function finish(): void {
    const { answers } = store.get();
    change({ phase: 'results' });
    if (answers.length === 0 || save) return;
    save = attemptOf({ scope, config, startedAt, answers });
    keep();
  }

  function keep(): void {
    saving = save!().then(
      () => change({ saveError: null }),
      (error) => change({ saveError: error }),
    );
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    start() {
      isOpen = true;
      void fill();
      return () => {
        isOpen = false;
      };
    },
    answerMcq,
    answerOpen,
    next,
    finish,
    saveAgain: keep,
    saved: async () => saving ?? undefined,
  };
}

/** Only there a question from all over a space can be gone into. Null when nobody knows where it is from. */
function lectureOf({ sessionId }: QuizQuestion): QuizScope | null {
  return sessionId
    ? { kind: 'session', sessionId, extractionId: 'primary', lensId: 'student' }
    : null;
}

function keyOf({ question }: QuizQuestion): string {
  return question.trim().toLowerCase();
}

interface FinishedRun extends Pick<QuizRunOptions, 'scope' | 'config'> {
  startedAt: string;
  answers: QuizAnswerRecord[];
}

/** Answers what sends it. Sent twice, it is still one attempt. */
function attemptOf({ scope, config, startedAt, answers }: FinishedRun): () => Promise<unknown> {
  const common = {
    id: `qa-${Date.now().toString(36)}`,
    startedAt,
    completedAt: new Date().toISOString(),
    endless: config.endless,
    questionCount: config.endless ? 0 : config.count,
    correct: answers.filter(({ verdict }) => verdict === 'correct').length,
    total: answers.length,
    scorePct: Math.round(meanScore(answers) * 10) / 10,
    answers: answers.slice(0, MOST_ANSWERS),
  };
  switch (scope.kind) {
    case 'session': {
      const { kind, ...reading } = scope;
      const attempt = { ...common, scope: kind, ...reading };
      return () => invoke('quiz:saveAttempt', { sessionId: scope.sessionId, attempt });
    }
    case 'folder': {
      const { folderId } = scope;
      const attempt = { ...common, scope: scope.kind, folderId, lensId: 'student' };
      return () => invoke('quiz:saveFolderAttempt', { folderId, attempt });
    }
    case 'space': {
      const { space } = scope;
      const attempt = { ...common, scope: scope.kind, space, lensId: 'student' };
      return () => invoke('quiz:saveSpaceAttempt', { space, attempt });
    }
  }
}

/** Answers that are half right count for half. */
export function meanScore(answers: Pick<QuizAnswerRecord, 'scorePct'>[]): number {
  const sum = answers.reduce((sum, { scorePct }) => sum + scorePct, 0);
  return answers.length > 0 ? sum / answers.length : 0;
}
