import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { platform } from '../../platform';
import type { ChannelReply, ChannelRequest } from '../../shared/contracts';
import { serializeSessionFile } from '../../shared/sessionFiles';
import { atomicWriteFile, exists, inTurn } from '../core/files';
import { emitEvent } from '../core/ipc';
import { appendArtifactItem, updateArtifactItem } from '../store/artifacts';
import { cut, now, sessionDir } from '../store/foundations';
import { PRIMARY_EXTRACTION_ID } from '../store/readings';
import { reviewItemKey } from './reviewState';
import { utterancesOf } from './sourceTimes';

const MAX_SIDE = 2048;
const MAX_NOTE = 4096;

// ---- Cards and notes that the user writes

/** Without a session the card goes to the user's own ones. */
export async function createManualCard({
  front,
  back,
  note = '',
  sessionId,
  seekSec,
  ...request
}: ChannelRequest<'study:createCard'>): Promise<ChannelReply<'study:createCard'>> {
  const card = { front: cut(front.trim(), MAX_SIDE), back: cut(back.trim(), MAX_SIDE) };
  if (!card.front) throw new Error('front required');
  const noted = cut(note.trim(), MAX_NOTE);
  const source =
    sessionId && seekSec !== undefined ? await utteranceAt(sessionId, seekSec) : undefined;
  const extractionId = request.extractionId || PRIMARY_EXTRACTION_ID;
  const home = sessionId || (await ensureMyCardsSession());
  const { itemId } = await appendArtifactItem(
    home,
    'flashcards',
    extractionId,
    { ...card, ...(noted && { note: noted }) },
    source ? [source] : [],
  );
  return { sessionId: home, itemKey: reviewItemKey(extractionId, 'flashcards', itemId), ...card };
}

/** An empty note removes it. One for a card that is gone meanwhile is dropped. */
export async function setCardNote({
  sessionId,
  itemKey,
  note,
}: ChannelRequest<'study:setCardNote'>): Promise<void> {
  const [extractionId, artifactTypeId, itemId] = itemKey.split('/');
  if (!extractionId || !artifactTypeId || !itemId) throw new Error('invalid itemKey');
  const fields = { note: cut(note.trim(), MAX_NOTE) };
  await updateArtifactItem(sessionId, artifactTypeId, extractionId, itemId, { fields });
}

/** What was being said at a moment; between two utterances, the one before. */
export async function utteranceAt(sessionId: string, seconds: number): Promise<string | undefined> {
  const utterances = await utterancesOf(sessionId);
  const spoken = utterances.find(({ startSec, endSec }) => startSec <= seconds && seconds < endSec);
  if (spoken) return spoken.id;
  const before = utterances.filter(({ startSec }) => startSec <= seconds);
  const latest = Math.max(...before.map(({ startSec }) => startSec));
  return (before.find(({ startSec }) => startSec === latest) ?? utterances[0])?.id;
}

// ---- Sessions that hold nothing but cards

const STANDALONE_SESSIONS = ['my-cards', 'mobile-cards'] as const;

/** Every user has such a session, under the same id. */
export function isStandalone(sessionId: string): boolean {
  return STANDALONE_SESSIONS.some((id) => id === sessionId);
}

export function ensureMyCardsSession(): Promise<string> {
  return ensureStandaloneSession('my-cards', 'My Cards');
}

export const MOBILE_CARDS_SESSION_ID = 'mobile-cards';

/** For the cards written on the phone. */
export function ensureMobileCardsSession(): Promise<string> {
  return ensureStandaloneSession(MOBILE_CARDS_SESSION_ID, 'My Cards (phone)');
}

/** Changes nothing when the session is there already. */
async function ensureStandaloneSession(
  id: (typeof STANDALONE_SESSIONS)[number],
  title: string,
): Promise<string> {
  const folder = sessionDir(id);
  const record = join(folder, 'session.json');
  await inTurn(record, async () => {
    if (await exists(record)) return;
    const time = now();
    await mkdir(folder, { recursive: true });
    await atomicWriteFile(
      join(folder, 'transcript.json'),
      serializeSessionFile('transcript.json', {
        schemaVersion: 1,
        sessionId: id,
        speakers: [],
        utterances: [],
      }),
    );
    // Last, since it makes the folder a session.
    await atomicWriteFile(
      record,
      serializeSessionFile('session.json', {
        schemaVersion: 1,
        id,
        title,
        startedAt: time,
        endedAt: time,
        status: 'ready',
        sources: ['imported'],
        producedBy: `orbelo@${platform.app.version}`,
        space: 'study',
      }),
    );
    emitEvent('sessions:changed', { sessionId: id });
  });
  return id;
}
