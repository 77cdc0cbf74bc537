import { copyFile, readFile, writeFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { codeOf, failure } from '../../../shared/failures';
import { messageOf } from '../../../shared/messageOf';
import { aiWorker } from '../../ai/worker';
import { startThread } from '../../core/threads';
import { inPieces, toPassages } from './passages';
import {
  type CourseTarget,
  type DeckResult,
  finishDeck,
  type Passage,
  writeStudySession,
} from './studySessions';
import type { MaterialRequests } from './thread/index';
import type { PageTexts } from './thread/pdfPages';

const TEXT_EXTS = ['.txt', '.md', '.markdown', '.text'];

export async function addTextStudyMaterial({
  title,
  text,
  ...course
}: CourseTarget & { title: string; text: string }): Promise<DeckResult> {
  if (!text.trim()) throw failure('no-text', 'empty text');
  aiWorker.assertModelConfigured();
  return finishDeck(course, () => writeStudySession(title, toPassages(text), 'Notes'));
}

/** Of a PDF the pages from `pageStart` to `pageEnd`, counted from 1. */
export async function addDocumentStudyMaterial({
  title = '',
  filePath,
  pageStart,
  pageEnd,
  ...course
}: CourseTarget & {
  title?: string;
  filePath: string;
  pageStart?: number;
  pageEnd?: number;
}): Promise<DeckResult> {
  const extension = extname(filePath).toLowerCase();
  const name = title.trim() || basename(filePath, extname(filePath));
  if (extension !== '.pdf') {
    const text = await extractDocumentText(filePath);
    if (!text.trim()) throw noText();
    return addTextStudyMaterial({ ...course, title: name, text });
  }
  aiWorker.assertModelConfigured();
  const pages = await extractPdfPages(filePath, pageStart, pageEnd);
  if (pages.texts.every((text) => !text)) throw noText();
  return finishDeck(course, () => createPdfStudySession(pages, name, filePath));
}

export async function extractDocumentText(filePath: string): Promise<string> {
  const extension = extname(filePath).toLowerCase();
  if (!TEXT_EXTS.includes(extension)) {
    throw new Error(`unsupported document type: ${extension || 'unknown'}`);
  }
  return decodeText(await readFile(filePath));
}

/** Notes from older programs may not be in UTF-8. */
function decodeText(bytes: Buffer): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}

/** In a thread: a book holds up everything else for many seconds. */
export async function extractPdfPages(
  filePath: string,
  start?: number,
  end?: number,
): Promise<PageTexts> {
  const thread = startThread<MaterialRequests>('study-material.js');
  try {
    return await thread.ask('pdfPages', filePath, start, end);
  } catch (error) {
    throw codeOf(error) ? error : failure('document-unreadable', messageOf(error));
  } finally {
    await thread.end();
  }
}

/** `document.json` knows the page of each utterance, so that a card can show where it comes from. */
function createPdfStudySession(
  { firstPage, texts }: PageTexts,
  title: string,
  filePath: string,
): Promise<string> {
  const passages: (Passage & { page: number })[] = texts.flatMap((text, index) => {
    const pieces = inPieces(text);
    return pieces.map((piece, place) => ({
      startSec: index + place / pieces.length,
      endSec: index + (place + 1) / pieces.length,
      text: piece,
      page: firstPage + index,
    }));
  });
  const document = {
    pdf: 'source.pdf',
    pageCount: texts.length,
    utterancePage: Object.fromEntries(passages.map(({ page }, index) => [`u${index}`, page])),
  };
  return writeStudySession(title, passages, 'Page', {
    addFiles: async (folder) => {
      await copyFile(filePath, join(folder, document.pdf));
      await writeFile(join(folder, 'document.json'), JSON.stringify(document, null, 2));
    },
  });
}

function noText(): Error {
  return failure('no-text', 'no extractable text in document');
}
