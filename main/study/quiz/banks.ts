import { mkdir } from 'node:fs/promises';
import type { ZodType } from 'zod';
import { z } from 'zod';
import { QuizQuestionWire } from '../../../shared/records';
import { Id } from '../../../shared/session';
import { atomicWriteFile, inTurn } from '../../core/files';
import { changeJson, now, readJson, userDataFile } from '../../store/foundations';
import { artifactPath, ensureExtractionDir } from '../../store/readings';
import type { Quiz } from './generation';
import { distinct, type QuizQuestion } from './questions';

// Questions that are ready before anybody asks for them. Serving them takes none away.

const MOST_QUESTIONS = 200;

const bank = {
  schemaVersion: z.literal(1),
  // Empty: that of what the questions were made from.
  outputLanguage: z.string().max(16),
  // Who wrote the newest ones.
  providerName: z.string(),
  modelUsed: z.string(),
  updatedAt: z.string(),
  questions: z.array(QuizQuestionWire).max(MOST_QUESTIONS),
};

// ---- Of a reading

export const QUIZ_BANK_FILENAME = 'quiz-bank.json';

const QuizBank = z.object({ ...bank, sessionId: Id, extractionId: Id });
export type QuizBank = z.infer<typeof QuizBank>;

export interface Reading {
  sessionId: string;
  extractionId: string;
}

/** Null when there is none that can be read. */
export function readQuizBank({ sessionId, extractionId }: Reading): Promise<QuizBank | null> {
  return readBank(artifactPath(sessionId, extractionId, QUIZ_BANK_FILENAME), QuizBank);
}

/** Questions in another language, and with `isFresh` all that were there, make room for the new ones. */
export async function addToQuizBank(
  { sessionId, extractionId }: Reading,
  outputLanguage: string,
  { questions, meta }: Quiz,
  { isFresh = false } = {},
): Promise<QuizBank> {
  const empty: QuizBank = {
    schemaVersion: 1,
    sessionId,
    extractionId,
    outputLanguage,
    providerName: '',
    modelUsed: '',
    updatedAt: '',
    questions: [],
  };
  await ensureExtractionDir(sessionId, extractionId);
  return changeJson(
    artifactPath(sessionId, extractionId, QUIZ_BANK_FILENAME),
    QuizBank,
    () => empty,
    (bank) => ({
      ...empty,
      providerName: meta.providerName,
      modelUsed: meta.modelUsed,
      updatedAt: now(),
      questions: numbered([
        ...(isFresh || bank.outputLanguage !== outputLanguage ? [] : bank.questions),
        ...questions,
      ]),
    }),
  );
}

// ---- Of a folder

const FolderQuizBank = z.object({
  ...bank,
  folderId: Id,
  // Another one than the folder's: sessions have come or gone since.
  memberSig: z.string().max(256),
});
export type FolderQuizBank = z.infer<typeof FolderQuizBank>;

export const FOLDER_QUIZ_FOLDER = 'folder-quiz';

/** Null when there is none that can be read. */
export function readFolderQuizBank(folderId: string): Promise<FolderQuizBank | null> {
  return readBank(folderBankPath(folderId), FolderQuizBank);
}

export async function writeFolderQuizBank(
  bank: Omit<FolderQuizBank, 'schemaVersion' | 'updatedAt'>,
): Promise<void> {
  const path = folderBankPath(bank.folderId);
  const file = FolderQuizBank.parse({
    schemaVersion: 1,
    ...bank,
    updatedAt: now(),
    questions: numbered(bank.questions),
  });
  await mkdir(userDataFile(FOLDER_QUIZ_FOLDER), { recursive: true });
  await inTurn(path, () => atomicWriteFile(path, JSON.stringify(file, null, 2)));
}

/** Comes before every path that is built from a folder's id. */
export function assertFolderId(folderId: string): void {
  if (!/^[\w-]{1,64}$/.test(folderId)) throw new Error('invalid folderId');
}

function folderBankPath(folderId: string): string {
  assertFolderId(folderId);
  return userDataFile(FOLDER_QUIZ_FOLDER, `${folderId}-bank.json`);
}

async function readBank<T>(path: string, schema: ZodType<T>): Promise<T | null> {
  const read = await readJson(path, schema).catch(() => null);
  return read?.state === 'ok' ? read.value : null;
}

function numbered(questions: QuizQuestion[]): QuizQuestion[] {
  return distinct(questions)
    .slice(0, MOST_QUESTIONS)
    .map((question, number) => ({ ...question, id: `b${number}` }));
}
