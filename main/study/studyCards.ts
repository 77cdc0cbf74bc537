import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { type CardSource, cardMediaFromFields, resolveCardSource } from '../../shared/cardSources';
import type { StudyCard } from '../../shared/contracts/study';
import { readVisibleItems } from '../store/artifacts';
import { listArtifactTypes } from '../store/artifactTypes';
import { onDeleted } from '../store/deletions';
import type { FolderMember } from '../store/folderMembers';
import { sessionDir } from '../store/foundations';
import { statOf } from '../store/keptFiles';
import { listExtractions } from '../store/readings';
import { cardSourceContext } from './cardSources';
import { reviewItemKey } from './reviewState';

/** A card as its session holds it, whether it was studied or not. */
export interface Card extends Omit<StudyCard, 'status' | 'sessionTitle' | keyof CardSource> {
  sources?: string[];
}

export interface SessionCards {
  sessionId: string;
  cards: Card[];
  /** Where each card comes from. Only cards that are shown need it, so the transcript waits till then. */
  sourceOf(card: Card): Promise<CardSource>;
}

/** The artifact types whose items are cards. */
export async function cardTypeIds(): Promise<string[]> {
  return (await listArtifactTypes())
    .filter(({ render }) => render === 'flashcards')
    .map(({ id }) => id);
}

/**
 * All cards of a session, of every reading. They are read again only when one of their files has
 * changed: after every rating the windows ask how many cards of a course are left.
 */
export async function cardsOf(
  { sessionId }: Pick<FolderMember, 'sessionId'>,
  typeIds: string[],
): Promise<SessionCards> {
  const stamp = await stampOf(sessionId, typeIds);
  const known = held.get(sessionId);
  if (known?.stamp === stamp) return known.cards;
  const cards = withSources(sessionId, await readCards(sessionId, typeIds));
  held.set(sessionId, { stamp, cards });
  return cards;
}

const held = new Map<string, { stamp: string; cards: SessionCards }>();

onDeleted('sessions', 'cards', (sessionId) => held.delete(sessionId));

async function readCards(sessionId: string, typeIds: string[]): Promise<Card[]> {
  const cards: Card[] = [];
  const known = new Set<string>();
  for (const { id: extractionId } of await listExtractions(sessionId).catch(() => [])) {
    for (const typeId of typeIds) {
      const items = await readVisibleItems(sessionId, extractionId, typeId).catch(() => []);
      for (const { id, fields, sources } of items) {
        const { front = '', back = '', note } = fields;
        const media = cardMediaFromFields(fields);
        if (!front && !back && Object.keys(media).length === 0) continue;
        // Two readings of one session often hold the same card.
        const text = JSON.stringify(fields);
        if (known.has(text)) continue;
        known.add(text);
        cards.push({
          itemKey: reviewItemKey(extractionId, typeId, id),
          sessionId,
          front,
          back,
          ...(note && { note }),
          ...media,
          sources,
        });
      }
    }
  }
  return cards;
}

function withSources(sessionId: string, cards: Card[]): SessionCards {
  let sources: Promise<Map<Card, CardSource>> | undefined;
  const locate = async () => {
    const context = await cardSourceContext(sessionId);
    return new Map(cards.map((card) => [card, resolveCardSource(card.sources, context)]));
  };
  return {
    sessionId,
    cards,
    async sourceOf(card) {
      if (!card.sources?.length) return {};
      sources ??= locate();
      return (await sources).get(card) ?? {};
    },
  };
}

/** Differs once anything has changed that the cards or their sources are made from. */
async function stampOf(sessionId: string, typeIds: string[]): Promise<string> {
  const folder = sessionDir(sessionId);
  const files = typeIds.map((id) => `${id}.json`);
  const others = join(folder, 'extractions');
  const readings = (await statOf(others)) ? await readdir(others) : [];
  const paths = [
    ...SOURCE_FILES.map((name) => join(folder, name)),
    ...[folder, ...readings.map((id) => join(others, id))].flatMap((reading) =>
      files.map((file) => join(reading, file)),
    ),
  ];
  const times = await Promise.all(
    paths.map(async (path) => {
      const found = await statOf(path);
      return found && [found.mtimeMs, found.size, found.ino];
    }),
  );
  return JSON.stringify([paths, times]);
}

/** The folders tell whether the session still has something to play. */
const SOURCE_FILES = [
  'extractions.json',
  'transcript.json',
  'document.json',
  'mic',
  'system',
  'screenshots',
  'video',
];
