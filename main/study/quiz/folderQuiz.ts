import { setTimeout as delay } from 'node:timers/promises';
import { codeOf } from '../../../shared/failures';
import { mapInParallel } from '../../core/sharedWork';
import { type FolderMember, resolveFolderMembers } from '../../store/folderMembers';
import { extractionOutputLanguage, PRIMARY_EXTRACTION_ID } from '../../store/readings';
import { assertFolderId, readFolderQuizBank, readQuizBank, writeFolderQuizBank } from './banks';
import {
  buildQuizVars,
  clampCount,
  languageVars,
  nothingToQuiz,
  openQuestionsEnabled,
  type Quiz,
  type QuizLanguage,
  readyQuiz,
  type Wanted,
  writeQuestions,
} from './generation';
import { askable, distinct, type QuizQuestion, textsOf } from './questions';
import {
  addBatch,
  BANK_LOW_WATER,
  BANK_TARGET,
  FAST_FIRST_BATCH,
  generateQuizQuestions,
  type QuizRequest,
  readMaterial,
  readSpoken,
} from './sessionQuiz';
import { inBackground } from './warming';

const FOLDER_MAX_CONCEPTS = 60;
const SESSIONS_AT_ONCE = 8;
/** New sessions of a course that one warm-up writes questions about. */
const MOST_NEW_SESSIONS = BANK_TARGET / FAST_FIRST_BATCH;

export interface FolderQuizRequest extends QuizRequest {
  /** What the learner is weak in. */
  focusConcepts?: string[];
}

/** Questions about a whole course: those that are ready, else a few that the model writes now. */
export async function generateFolderQuizQuestions(
  folderId: string,
  request: FolderQuizRequest,
): Promise<Quiz> {
  const course = await courseOf(folderId, request.outputLanguage);
  if (!course) throw nothingToQuiz('this folder has no sessions to quiz on');
  const includeOpen = await openQuestionsEnabled();
  const wanted = { ...request, count: clampCount(request.count), includeOpen };
  const fewer = { ...wanted, count: Math.min(wanted.count, FAST_FIRST_BATCH) };
  const focusConcept = focusText(request);
  if (focusConcept) return liveFolderGenerate(course, { ...fewer, focusConcept });

  const pool = await readPool(course);
  const isBegun = Boolean(request.excludeQuestions?.length);
  const onNew = isBegun && (await askAboutNew(course, pool, fewer));
  if (onNew) return onNew;
  // Where sessions are new, the first answer leaves room for questions about them.
  const { count } = pool.newSessions.length > 0 && !isBegun ? fewer : wanted;
  const bank = await validBank(course);
  const ready = askable(bank?.questions ?? [], wanted);
  if (bank && ready.length > 0) {
    if (ready.length - count < BANK_LOW_WATER) warmLater(folderId, request);
    return readyQuiz(ready, count, bank.providerName, `${bank.modelUsed} (bank)`);
  }
  const pooled = askable(pool.questions, wanted);
  if (pooled.length > 0) {
    warmLater(folderId, request);
    return readyQuiz(pooled, count, 'pooled', 'session-bank');
  }
  const live = await liveFolderGenerate(course, fewer);
  await keep(course, [...(bank?.questions ?? []), ...live.questions], live.meta).catch(() => {});
  warmLater(folderId, request);
  return { ...live, questions: live.questions.slice(0, wanted.count) };
}

function focusText({ focusConcepts = [], focusConcept }: FolderQuizRequest): string {
  const weak =
    focusConcepts.length > 0 &&
    `Prioritise these concepts the learner is currently weak on: ${focusConcepts.join(', ')}.`;
  return [weak, focusConcept?.trim()].filter(Boolean).join('\n');
}

const LONGEST_WAIT_MS = 30_000;

/**
 * While the learner answers the first questions there is time to write some about a session that has
 * none, as one that has just come to the course. Null when that takes too long, or can't be done.
 */
async function askAboutNew(
  { language }: Course,
  { newSessions }: Pool,
  wanted: Wanted,
): Promise<Quiz | null> {
  const ask = async () => {
    for (const sessionId of newSessions) {
      try {
        const outputLanguage = language.resolvedLang;
        return await generateQuizQuestions(sessionId, { ...wanted, outputLanguage });
      } catch (error) {
        if (codeOf(error) !== 'nothing-to-quiz') return null;
      }
    }
    return null;
  };
  return Promise.race([ask(), delay(LONGEST_WAIT_MS, null, { ref: false })]);
}

function warmLater(folderId: string, { outputLanguage }: FolderQuizRequest): void {
  void warmFolderQuizBank(folderId, { outputLanguage });
}

// ---- Filling the bank

const fills = new Set<string>();

/**
 * Gathers what the sessions' own banks hold, and has questions written about sessions that have none.
 * Whatever goes wrong, the next quiz can do without.
 */
export async function warmFolderQuizBank(
  folderId: string,
  { outputLanguage }: { outputLanguage?: string } = {},
): Promise<void> {
  assertFolderId(folderId);
  if (fills.has(folderId)) return;
  fills.add(folderId);
  try {
    const course = await courseOf(folderId, outputLanguage);
    if (!course) return;
    await warmNewSessions(course);
    const bank = await validBank(course);
    const { questions: pooled } = await readPool(course);
    // The sessions' own banks change with their readings. Older questions stay only while there are few.
    const isEnough = pooled.length >= BANK_TARGET;
    const questions = isEnough ? pooled : distinct([...(bank?.questions ?? []), ...pooled]);
    if (questions.length >= BANK_TARGET) {
      const isKnown = String(textsOf(questions)) === String(textsOf(bank?.questions ?? []));
      if (!isKnown) await keep(course, questions, bank);
      return;
    }
    const live = await inBackground(async () =>
      liveFolderGenerate(course, {
        count: BANK_TARGET - questions.length,
        includeOpen: await openQuestionsEnabled(),
        excludeQuestions: textsOf(questions),
      }),
    );
    await keep(course, [...questions, ...live.questions], live.meta);
  } catch {
    // No material, no model, or an answer that can't be used.
  } finally {
    fills.delete(folderId);
  }
}

/** Else the questions of the older ones fill the course's quizzes, and a new lecture never comes up. */
async function warmNewSessions(course: Course): Promise<void> {
  const { newSessions } = await readPool(course);
  const outputLanguage = course.language.resolvedLang;
  let written = 0;
  for (const sessionId of newSessions) {
    const reading = { sessionId, extractionId: PRIMARY_EXTRACTION_ID };
    try {
      await inBackground(() => addBatch(reading, { outputLanguage }));
    } catch (error) {
      if (codeOf(error) === 'nothing-to-quiz') continue;
      throw error;
    }
    if (++written === MOST_NEW_SESSIONS) return;
  }
}

/** Unless sessions have come or gone meanwhile. */
async function keep(
  { folderId, memberSig, language }: Course,
  questions: QuizQuestion[],
  writer: { providerName: string; modelUsed: string } | null,
): Promise<void> {
  const members = await resolveFolderMembers(folderId);
  if (folderMemberSig(members) !== memberSig) return;
  const { providerName = 'pooled', modelUsed = 'session-bank' } = writer ?? {};
  await writeFolderQuizBank({
    folderId,
    outputLanguage: language.resolvedLang,
    memberSig,
    providerName,
    modelUsed,
    questions,
  });
}

async function validBank({ folderId, memberSig, language }: Course) {
  const bank = await readFolderQuizBank(folderId);
  const isValid = bank?.memberSig === memberSig && bank.outputLanguage === language.resolvedLang;
  return isValid ? bank : null;
}

interface Pool {
  /** From the banks of all sessions, in the course's language. */
  questions: QuizQuestion[];
  /** Those without a bank, the newest first. */
  newSessions: string[];
}

async function readPool({ members, language }: Course): Promise<Pool> {
  const banks = await mapInParallel(members, SESSIONS_AT_ONCE, ({ sessionId }) =>
    readQuizBank({ sessionId, extractionId: PRIMARY_EXTRACTION_ID }),
  );
  const fitting = banks.filter((bank) => bank?.outputLanguage === language.resolvedLang);
  return {
    questions: distinct(fitting.flatMap((bank) => bank?.questions ?? [])),
    newSessions: members.filter((_, place) => !banks[place]).map(({ sessionId }) => sessionId),
  };
}

// ---- What the questions are about

interface Course {
  folderId: string;
  members: FolderMember[];
  memberSig: string;
  language: QuizLanguage;
}

/** Null without sessions. */
async function courseOf(folderId: string, outputLanguage?: string): Promise<Course | null> {
  assertFolderId(folderId);
  const members = await resolveFolderMembers(folderId);
  if (members.length === 0) return null;
  const remembered = await mapInParallel(members, SESSIONS_AT_ONCE, ({ sessionId }) =>
    extractionOutputLanguage(sessionId, PRIMARY_EXTRACTION_ID),
  );
  const [first] = remembered;
  const shared = remembered.every((language) => language === first) ? first : undefined;
  return {
    folderId,
    members,
    memberSig: folderMemberSig(members),
    language: await languageVars(await firstSpoken(members), outputLanguage ?? shared),
  };
}

async function firstSpoken(members: FolderMember[]) {
  for (const { sessionId } of members) {
    const transcript = await readSpoken(sessionId);
    if (transcript) return transcript;
  }
  return null;
}

/** Differs once a session has come or gone. */
export function folderMemberSig(members: Pick<FolderMember, 'sessionId'>[]): string {
  const ids = members.map(({ sessionId }) => sessionId).sort();
  let hash = 5381;
  for (const character of ids.join('')) {
    hash = ((hash << 5) + hash + character.charCodeAt(0)) | 0;
  }
  return `${ids.length}:${(hash >>> 0).toString(16)}`;
}

/** One answer of the model about all lectures. Without a transcript, its questions have no places. */
async function liveFolderGenerate({ members, language }: Course, wanted: Wanted): Promise<Quiz> {
  const materials = await mapInParallel(members, SESSIONS_AT_ONCE, async (member) => ({
    ...(await readMaterial({ ...member, extractionId: PRIMARY_EXTRACTION_ID })),
    title: member.title,
  }));
  const summaries = materials
    .filter(({ summary }) => summary?.trim())
    .map(({ title, summary }) => `## ${title}\n${summary}`);
  const vars = buildQuizVars(
    {
      flashcards: materials.flatMap(({ flashcards }) => flashcards),
      keyConcepts: materials
        .flatMap(({ keyConcepts }) => keyConcepts)
        .slice(0, FOLDER_MAX_CONCEPTS),
      summary: summaries.join('\n\n'),
      transcript: '',
    },
    wanted,
  );
  if (!vars) throw nothingToQuiz('these lectures need summaries or flashcards first');
  return writeQuestions({ ...language.vars, ...vars }, wanted);
}
