import { randomBytes } from 'node:crypto';
import { mkdir, rm } from 'node:fs/promises';
import { startThread } from '../../core/threads';
import { emptyArtifact } from '../../store/artifacts';
import { sessionDir } from '../../store/foundations';
import { PRIMARY_EXTRACTION_ID } from '../../store/readings';
import { UNFINISHED } from '../../store/sessionFolder';
import {
  addToCourse,
  type CourseTarget,
  type DeckResult,
  writeStudySession,
} from './studySessions';
import type { MaterialRequests } from './thread/index';

export interface ImportedDecks extends DeckResult {
  deckCount: number;
  mediaCount: number;
  /** Files that cards show and the deck file lacks. */
  skippedMedia: number;
}

/**
 * Makes a session of each deck in an Anki export, with its cards as they are. A thread does the work,
 * since twenty thousand cards take seconds.
 */
export async function importAnkiDeck({
  filePath,
  ...course
}: CourseTarget & { filePath: string }): Promise<ImportedDecks> {
  // Beside the sessions, so that media needn't be copied; a cut-off import is removed with the others.
  const folder = sessionDir(`${UNFINISHED}deck-${randomBytes(6).toString('hex')}`);
  const thread = startThread<MaterialRequests>('study-material.js');
  try {
    await mkdir(folder, { recursive: true });
    const { decks, ...counts } = await thread.ask('readDeckFile', filePath, folder);
    const { folderId, sessionIds } = await addToCourse(course, async (file) => {
      const sessionIds: string[] = [];
      for (const [place, { name }] of decks.entries()) {
        const sessionId = await writeStudySession(name || 'Anki deck', [], 'Cards', {
          addFiles: (sessionFolder, id) => {
            const artifact = emptyArtifact(id, 'flashcards', PRIMARY_EXTRACTION_ID);
            return thread.ask('writeDeck', place, sessionFolder, artifact);
          },
        });
        await file(sessionId);
        sessionIds.push(sessionId);
      }
      return { sessionIds };
    });
    return {
      folderId,
      sessionId: sessionIds[0]!,
      cardCount: decks.reduce((sum, { cardCount }) => sum + cardCount, 0),
      deckCount: decks.length,
      ...counts,
    };
  } finally {
    await thread.end();
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}
