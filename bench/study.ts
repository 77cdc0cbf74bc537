import { createFolder } from '../main/store/folders';
import { document, mention, writeSession } from '../main/store/testSessions';
import { graphView } from '../main/study/folderGraph';
import { studyView } from '../main/study/folderStudy';
import { getCached } from '../main/study/folderViewCache';
import { importAnkiDeck } from '../main/study/material/decks';
import { writeDeckFile } from '../main/study/material/testFiles';
import { gradeStudyItem } from '../main/study/reviewState';
import { queueView } from '../main/study/studyQueue';
import { artifact } from '../main/study/testArtifacts';
import { type BenchRow, measure } from './row';
import { withUserData } from './userData';

const SESSIONS = 100;
/** Two hours of talk. */
const UTTERANCES = 1200;
const ITEMS = 40;
const DECK_CARDS = 20_000;
const TEXT =
  'One or two sentences that say what it is, as a student would want to read them later.';
const READINGS = {
  schemaVersion: 1,
  extractions: [{ id: 'primary', lensId: 'student', createdAt: '', updatedAt: '' }],
};

export default function (): Promise<BenchRow[]> {
  return withUserData(async () => {
    const sessionIds = await Promise.all(
      Array.from({ length: SESSIONS }, (_, number) => writeLecture(number)),
    );
    const { id } = await createFolder({
      name: 'Course',
      kind: 'manual',
      space: 'study',
      sessionIds,
    });
    const cards = Array.from({ length: DECK_CARDS }, (_, number) => [
      `What is <b>concept ${number}</b>?<br>&amp; why?`,
      `<div>${TEXT}</div>`,
    ]);
    const filePath = await writeDeckFile('large.apkg', { notes: { Course: cards } }, 'new');
    return [
      await measure(`import of a deck with ${DECK_CARDS} cards`, () =>
        importAnkiDeck({ filePath }),
      ),
      await measure(`graph of ${SESSIONS} lectures, first time`, () => getCached(graphView, id)),
      await measure('the same graph again', () => getCached(graphView, id)),
      await measure('their study items, first time', () => getCached(studyView, id)),
      ...(await largeCourse()),
    ];
  });
}

const DECKS = 100;
const CARDS_PER_DECK = 200;

async function largeCourse(): Promise<BenchRow[]> {
  const sessionIds = Array.from({ length: DECKS }, (_, number) => `deck-${number}`);
  await Promise.all(sessionIds.map(writeDeck));
  const { id } = await createFolder({ name: 'Large', kind: 'manual', space: 'study', sessionIds });
  const open = () => getCached(queueView('due'), id, { fresh: true });
  const cards = DECKS * CARDS_PER_DECK;
  const rows = [await measure(`queue of ${cards} cards, first time`, open)];
  await gradeStudyItem('deck-7', 'primary/flashcards/a1', 3);
  return [...rows, await measure('the same after a rating, as a review opens it', open)];
}

/** Half its cards have been rated, and some of those are due. */
async function writeDeck(id: string): Promise<void> {
  const cards = Array.from({ length: CARDS_PER_DECK }, (_, number) => ({
    front: `What is number ${number} of ${id}?`,
    back: 'One or two sentences that say what it is, as a student would want to read them later.',
  }));
  const rated = Array.from({ length: CARDS_PER_DECK / 2 }, (_, number) => {
    const at = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();
    const memory = { stability: 4, difficulty: 5, reps: 1, lapses: 0 };
    return [
      `primary/flashcards/a${number}`,
      { due: at(number / 5 - 1), ...memory, lastReview: at(-5) },
    ];
  });
  await writeSession(
    id,
    { title: id, space: 'study' },
    {
      'flashcards.json': artifact(id, 'flashcards', cards),
      'review-state.json': { schemaVersion: 1, sessionId: id, items: Object.fromEntries(rated) },
      'extractions.json': READINGS,
      'transcript.json': transcriptOf(id),
    },
  );
}

async function writeLecture(number: number): Promise<string> {
  const id = `lecture-${number}`;
  const concept = (item: number) => `Concept ${(number * 7 + item) % 250}`;
  const items: Record<string, (item: number) => Record<string, string>> = {
    key_concepts: (item) => ({ term: concept(item), definition: TEXT }),
    topics: (item) => ({ name: `Topic ${number} ${item}`, summary: TEXT }),
    flashcards: (item) => ({ front: concept(item), back: TEXT }),
    concept_relations: (item) => ({
      from: concept(item),
      relation: 'explains',
      to: concept(item + 1),
    }),
  };
  const numbers = Array.from({ length: ITEMS }, (_, item) => item);
  const artifacts = Object.entries(items).map(([type, fields]) => [
    `${type}.json`,
    artifact(id, type, numbers.map(fields)),
  ]);
  await writeSession(
    id,
    { title: `Lecture ${number}`, space: 'study' },
    {
      ...Object.fromEntries(artifacts),
      'extractions.json': READINGS,
      'mentions.json': document(id, {
        items: numbers.map((item) => mention(`m${item}`, 'organization', `Institute ${item}`)),
      }),
      'transcript.json': transcriptOf(id),
    },
  );
  return id;
}

function transcriptOf(id: string): object {
  return document(id, {
    speakers: [{ id: 's1' }],
    utterances: Array.from({ length: UTTERANCES }, (_, place) => ({
      id: `u${place}`,
      speakerId: 's1',
      startSec: place * 6,
      endSec: place * 6 + 5,
      text: 'What a lecturer says within some seconds, about a dozen words each time',
    })),
  });
}
