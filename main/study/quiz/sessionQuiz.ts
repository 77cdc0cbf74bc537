import { resolveCardSource } from '../../../shared/cardSources';
import type { Transcript } from '../../../shared/sessionFiles';
import { normaliseSourceIds } from '../../ai/structuredOutput';
import { readSummary } from '../../ai/summary';
import { formatTranscriptWithIds, windowUtterances } from '../../ai/transcriptText';
import { readTranscript } from '../../recording/transcription/transcriptFile';
import { readVisibleItems } from '../../store/artifacts';
import { assertSessionId } from '../../store/foundations';
import { extractionOutputLanguage, PRIMARY_EXTRACTION_ID } from '../../store/readings';
import { readSession } from '../../store/sessions';
import { cardSourceContext } from '../cardSources';
import { addToQuizBank, type Reading, readQuizBank } from './banks';
import {
  buildQuizVars,
  clampCount,
  languageVars,
  nothingToQuiz,
  openQuestionsEnabled,
  type Quiz,
  type QuizLanguage,
  type QuizMaterial,
  readyQuiz,
  type Wanted,
  writeQuestions,
} from './generation';
import { askable, type QuizQuestion, textsOf } from './questions';
import { inBackground } from './warming';

/** A bank is filled up to here. */
export const BANK_TARGET = 20;
/** With fewer questions left that weren't asked, more are written. */
export const BANK_LOW_WATER = 8;
/** Somebody waits for these, or the model's next task does. */
export const FAST_FIRST_BATCH = 5;
const BATCHES_TO_FILL = BANK_TARGET / FAST_FIRST_BATCH;

export interface QuizRequest {
  count: number;
  /** The texts of what was asked already. */
  excludeQuestions?: string[];
  focusConcept?: string;
  outputLanguage?: string;
  /** As the settings say when absent. */
  includeOpen?: boolean;
}

/** Questions about one reading: from its bank at once, else a few that the model writes now. */
export async function generateQuizQuestions(
  sessionId: string,
  { extractionId, ...request }: QuizRequest & { extractionId?: string },
): Promise<Quiz> {
  assertSessionId(sessionId);
  const reading = { sessionId, extractionId: extractionId || PRIMARY_EXTRACTION_ID };
  const includeOpen = request.includeOpen ?? (await openQuestionsEnabled());
  const wanted = { ...request, count: clampCount(request.count), includeOpen };
  const source = await sourceOf(reading, request.outputLanguage);
  if (wanted.focusConcept?.trim()) return liveGenerate(source, wanted);

  const ready = await serveFromBank(source, wanted);
  if (ready) return ready;
  // What a warm-up is writing just now comes sooner than anything asked after it.
  if (await batches.get(keyOf(reading))) {
    const fresh = await serveFromBank(source, wanted);
    if (fresh) return fresh;
  }
  const count = Math.min(wanted.count, FAST_FIRST_BATCH);
  const { questions, meta } = await writeBatch(source, { ...wanted, count });
  warmLater(reading, request.outputLanguage);
  return { questions: questions.slice(0, wanted.count), meta };
}

async function serveFromBank(
  { reading, language }: Source,
  { count, outputLanguage, ...which }: Wanted & { outputLanguage?: string },
): Promise<Quiz | null> {
  const bank = await readQuizBank(reading);
  if (bank?.outputLanguage !== language.resolvedLang) return null;
  const ready = askable(bank.questions, which);
  if (ready.length === 0) return null;
  if (ready.length - count < BANK_LOW_WATER) warmLater(reading, outputLanguage);
  return readyQuiz(ready, count, bank.providerName, `${bank.modelUsed} (bank)`);
}

// ---- Filling the bank

/** The batches that are being written, by their reading. */
const batches = new Map<string, Promise<Quiz>>();

/** Has the model write questions and keeps them, so that no later batch asks the same. */
async function writeBatch(source: Source, wanted: Wanted, { isFresh = false } = {}): Promise<Quiz> {
  const key = keyOf(source.reading);
  const bank = isFresh ? null : await readQuizBank(source.reading);
  const known = bank?.outputLanguage === source.language.resolvedLang ? bank.questions : [];
  const excludeQuestions = [...textsOf(known), ...(wanted.excludeQuestions ?? [])];
  const batch = liveGenerate(source, { ...wanted, excludeQuestions }).then(async (quiz) => {
    // They can be asked all the same when they can't be kept.
    await addToQuizBank(source.reading, source.language.resolvedLang, quiz, { isFresh }).catch(
      (error) => console.error(`[quiz] bank of ${key}: ${error}`),
    );
    return quiz;
  });
  batches.set(key, batch);
  try {
    return await batch;
  } finally {
    if (batches.get(key) === batch) batches.delete(key);
  }
}

/** The warm-ups under way. One that is outdated begins anew: what it read has changed. */
const fills = new Map<string, { isOutdated: boolean; outputLanguage?: string }>();

/**
 * Fills the bank of a reading for later quizzes. With `force` the questions there are replaced, since
 * the reading has changed. Whatever goes wrong, the next quiz can do without.
 */
export async function warmQuizBank(
  sessionId: string,
  extractionId = PRIMARY_EXTRACTION_ID,
  { force = false, outputLanguage }: { force?: boolean; outputLanguage?: string } = {},
): Promise<void> {
  assertSessionId(sessionId);
  const reading = { sessionId, extractionId };
  const key = keyOf(reading);
  const running = fills.get(key);
  if (running) {
    running.isOutdated ||= force;
    running.outputLanguage = outputLanguage;
    return;
  }
  const fill = { isOutdated: force, outputLanguage };
  fills.set(key, fill);
  try {
    // Meetings are seldom learnt: a few questions will do until somebody takes a quiz on one.
    const isStudied = !force || (await readSession(sessionId)).space === 'study';
    const batchesToFill = isStudied ? BATCHES_TO_FILL : 1;
    let batchesLeft = batchesToFill;
    while (batchesLeft > 0) {
      const isFresh = fill.isOutdated;
      fill.isOutdated = false;
      const isFull = await inBackground(() =>
        addBatch(reading, { isFresh, outputLanguage: fill.outputLanguage }),
      );
      batchesLeft = isFull ? 0 : batchesLeft - 1;
      if (fill.isOutdated) batchesLeft = batchesToFill;
    }
  } catch {
    // No material, no model, or an answer that can't be used.
  } finally {
    fills.delete(key);
  }
}

/** One batch more, unless the bank has enough. Answers whether it has. */
export async function addBatch(
  reading: Reading,
  { isFresh = false, outputLanguage }: { isFresh?: boolean; outputLanguage?: string } = {},
): Promise<boolean> {
  const source = await sourceOf(reading, outputLanguage);
  const held = async () => {
    const bank = await readQuizBank(reading);
    return bank?.outputLanguage === source.language.resolvedLang ? bank.questions.length : 0;
  };
  const count = Math.min(FAST_FIRST_BATCH, BANK_TARGET - (isFresh ? 0 : await held()));
  if (count <= 0) return true;
  const includeOpen = await openQuestionsEnabled();
  await writeBatch(source, { count, includeOpen }, { isFresh });
  return (await held()) >= BANK_TARGET;
}

function warmLater({ sessionId, extractionId }: Reading, outputLanguage?: string): void {
  void warmQuizBank(sessionId, extractionId, { outputLanguage });
}

function keyOf({ sessionId, extractionId }: Reading): string {
  return `${sessionId}:${extractionId}`;
}

// ---- What the questions are about

interface Source {
  reading: Reading;
  transcript: Transcript | null;
  language: QuizLanguage;
}

async function sourceOf(reading: Reading, outputLanguage?: string): Promise<Source> {
  const { sessionId, extractionId } = reading;
  const transcript = await readSpoken(sessionId);
  const chosen = await extractionOutputLanguage(sessionId, extractionId, outputLanguage);
  return { reading, transcript, language: await languageVars(transcript, chosen) };
}

/** Null when nothing was said, or nothing of it can be read. */
export async function readSpoken(sessionId: string): Promise<Transcript | null> {
  const transcript = await readTranscript(sessionId).catch(() => null);
  return transcript?.utterances.length ? transcript : null;
}

/** What a reading holds to ask about; what can't be read counts as absent. */
export async function readMaterial({
  sessionId,
  extractionId,
}: Reading): Promise<Omit<QuizMaterial, 'transcript'>> {
  const fieldsOf = async (artifactTypeId: string) => {
    const items = await readVisibleItems(sessionId, extractionId, artifactTypeId).catch(() => []);
    return items.map(({ fields }) => fields);
  };
  const [flashcards, keyConcepts, summary] = await Promise.all([
    fieldsOf('flashcards'),
    fieldsOf('key_concepts'),
    readSummary(sessionId, extractionId).catch(() => null),
  ]);
  return { flashcards, keyConcepts, summary };
}

/** One answer of the model, with each question tied to the place it came from. */
async function liveGenerate(source: Source, wanted: Wanted): Promise<Quiz> {
  const { reading, transcript, language } = source;
  const material = await readMaterial(reading);
  const excerpt = transcript ? excerptOf(transcript, wanted.excludeQuestions?.length ?? 0) : '';
  const vars = buildQuizVars({ ...material, transcript: excerpt }, wanted);
  if (!vars) throw nothingToQuiz('generate a summary or flashcards first');
  const quiz = await writeQuestions({ ...language.vars, ...vars }, wanted, reading);
  return { ...quiz, questions: await locate(reading.sessionId, quiz.questions) };
}

const EXCERPT_CHARS = 8000;

/** The beginning first. Later batches read on, so that they ask about the whole session. */
function excerptOf(transcript: Transcript, asked: number): string {
  const windows = windowUtterances(transcript.utterances, EXCERPT_CHARS);
  const batch = Math.floor(asked / FAST_FIRST_BATCH) % BATCHES_TO_FILL;
  const place = Math.floor((batch * windows.length) / BATCHES_TO_FILL);
  return formatTranscriptWithIds({ ...transcript, utterances: windows[place]! });
}

async function locate(sessionId: string, questions: QuizQuestion[]): Promise<QuizQuestion[]> {
  const context = await cardSourceContext(sessionId);
  return questions.map(({ sources = [], ...question }) => {
    const ids = normaliseSourceIds(sources, context.secByUtterance);
    const source = resolveCardSource(ids, context);
    return {
      ...question,
      ...(ids.length > 0 && { sources: ids }),
      ...(Object.keys(source).length > 0 && { ...source, sessionId }),
    };
  });
}
