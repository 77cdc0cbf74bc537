import type { ChannelRequest } from '../../shared/contracts';
import type { StudyCard, StudyQueue } from '../../shared/contracts/study';
import { localDayKey } from '../../shared/gamification';
import { breathe, mapInParallel } from '../core/sharedWork';
import { type FolderMember, resolveFolderMembers } from '../store/folderMembers';
import { assertSessionId } from '../store/foundations';
import { listSessionMeta } from '../store/sessions';
import type { FolderView } from './folderViewCache';
import { REVIEW_STATE_FILENAME, type ReviewItemState, readReviewState } from './reviewState';
import { type Card, cardsOf, cardTypeIds, type SessionCards } from './studyCards';

type QueueRequest = ChannelRequest<'study:queue'>;
export type QueueMode = NonNullable<QueueRequest['mode']>;

const NEW_PER_QUEUE = 20;
const MAX_QUEUE = 100;
/** A card due within this time is fading from memory. */
const FADING_MS = 3 * 86_400_000;

const SESSIONS_AT_ONCE = 8;

/** The cards to study now, with counts over all cards of the folder, session or space. */
export async function buildStudyQueue({
  mode = 'due',
  ...scope
}: QueueRequest): Promise<StudyQueue> {
  const members = await resolveScope(scope);
  const typeIds = await cardTypeIds();
  const found = await mapInParallel(members, SESSIONS_AT_ONCE, async (member) => {
    const session = await cardsOf(member, typeIds);
    if (session.cards.length === 0) return [];
    const { items } = await readReviewState(member.sessionId);
    return session.cards.map((card) => ({ member, session, card, state: items[card.itemKey] }));
  });
  await breathe();
  const { entries, counts } = assembleStudyQueue(found.flat(), { mode, now: Date.now() });
  return { cards: await mapInParallel(entries, SESSIONS_AT_ONCE, studyCard), counts };
}

/** The course's queue, as `getCached` keeps it. */
export function queueView(mode: QueueMode = 'due'): FolderView<StudyQueue> {
  return {
    key: `queue:${mode}`,
    event: 'queue',
    sessionFiles: ['extractions.json', 'transcript.json', REVIEW_STATE_FILENAME],
    // The cards left over from yesterday make room for new ones.
    period: () => localDayKey(),
    compute: (folderId) => buildStudyQueue({ folderId, mode }),
    until: nextChange,
  };
}

/** Newest first. A folder wins over a session, and a session over a space. */
export async function resolveScope({
  folderId,
  sessionId,
  space,
}: Omit<QueueRequest, 'mode'>): Promise<FolderMember[]> {
  if (folderId) return resolveFolderMembers(folderId);
  if (sessionId) assertSessionId(sessionId);
  else if (!space) return [];
  return (await listSessionMeta())
    .filter((session) => (sessionId ? session.id === sessionId : session.space === space))
    .map(({ id, title }) => ({ sessionId: id, title }));
}

// ---- Which cards, in which order

interface Reviewed {
  /** Absent for a card that was never rated. */
  state?: Pick<ReviewItemState, 'due'>;
}

export function assembleStudyQueue<E extends Reviewed>(
  all: E[],
  { mode, now }: { mode: QueueMode; now: number },
): { entries: E[]; counts: StudyQueue['counts'] } {
  const fresh = all.filter(({ state }) => !state);
  const rated = all
    .filter(({ state }) => state)
    .map((entry) => ({ entry, dueMs: Date.parse(entry.state!.due) || 0 }))
    .sort((a, b) => a.dueMs - b.dueMs);
  const within = (fromMs: number, toMs: number) =>
    rated.filter(({ dueMs }) => dueMs > fromMs && dueMs <= toMs).map(({ entry }) => entry);
  const due = within(-Infinity, now);
  const fading = within(now, now + FADING_MS);
  const queues: Record<QueueMode, () => E[]> = {
    due: () => [...due, ...fresh.slice(0, NEW_PER_QUEUE)],
    fading: () => fading,
    all: () => [...rated.map(({ entry }) => entry), ...fresh],
  };
  return {
    entries: queues[mode]().slice(0, MAX_QUEUE),
    counts: {
      due: due.length,
      new: Math.min(fresh.length, NEW_PER_QUEUE),
      later: rated.length - due.length,
      fading: fading.length,
      total: all.length,
    },
  };
}

interface QueueEntry extends Reviewed {
  member: FolderMember;
  session: SessionCards;
  card: Card;
}

async function studyCard({ member, session, card, state }: QueueEntry): Promise<StudyCard> {
  const { itemKey, sessionId, sources, ...content } = card;
  return {
    itemKey,
    sessionId,
    sessionTitle: member.title,
    ...content,
    status: state ? 'due' : 'new',
    ...(await session.sourceOf(card)),
  };
}

/** When the next card of the folder falls due or begins to fade. */
async function nextChange(folderId: string, since: string): Promise<string | undefined> {
  const sinceMs = Date.parse(since);
  let next = Infinity;
  for (const { sessionId } of await resolveFolderMembers(folderId)) {
    const { items } = await readReviewState(sessionId);
    for (const { due } of Object.values(items)) {
      const dueMs = Date.parse(due);
      for (const atMs of [dueMs - FADING_MS, dueMs]) {
        if (atMs > sinceMs && atMs < next) next = atMs;
      }
    }
    await breathe();
  }
  return next === Infinity ? undefined : new Date(next).toISOString();
}
