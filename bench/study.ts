import { createFolder } from '../main/store/folders';
import { document, mention, writeSession } from '../main/store/testSessions';
import { graphView } from '../main/study/folderGraph';
import { studyView } from '../main/study/folderStudy';
import { getCached } from '../main/study/folderViewCache';
import { artifact } from '../main/study/testArtifacts';
import { type BenchRow, measure } from './row';
import { withUserData } from './userData';

const SESSIONS = 100;
/** Two hours of talk. */
const UTTERANCES = 1200;
const ITEMS = 40;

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
    return [
      await measure(`graph of ${SESSIONS} lectures, first time`, () => getCached(graphView, id)),
      await measure('the same graph again', () => getCached(graphView, id)),
      await measure('their study items, first time', () => getCached(studyView, id)),
    ];
  });
}

async function writeLecture(number: number): Promise<string> {
  const id = `lecture-${number}`;
  const concept = (item: number) => `Concept ${(number * 7 + item) % 250}`;
  const text =
    'One or two sentences that say what it is, as a student would want to read them later.';
  const items: Record<string, (item: number) => Record<string, string>> = {
    key_concepts: (item) => ({ term: concept(item), definition: text }),
    topics: (item) => ({ name: `Topic ${number} ${item}`, summary: text }),
    flashcards: (item) => ({ front: concept(item), back: text }),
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
      'extractions.json': {
        schemaVersion: 1,
        extractions: [{ id: 'primary', lensId: 'student', createdAt: '', updatedAt: '' }],
      },
      'mentions.json': document(id, {
        items: numbers.map((item) => mention(`m${item}`, 'organization', `Institute ${item}`)),
      }),
      'transcript.json': document(id, {
        speakers: [{ id: 's1' }],
        utterances: Array.from({ length: UTTERANCES }, (_, place) => ({
          id: `u${place}`,
          speakerId: 's1',
          startSec: place * 6,
          endSec: place * 6 + 5,
          text: 'What a lecturer says within some seconds, about a dozen words each time',
        })),
      }),
    },
  );
  return id;
}
