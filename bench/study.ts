import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createFolder } from '../main/store/folders';
import { graphView } from '../main/study/folderGraph';
import { studyView } from '../main/study/folderStudy';
import { getCached } from '../main/study/folderViewCache';
import { type BenchRow, measure } from './row';

const SESSIONS = 100;
/** Two hours of talk. */
const UTTERANCES = 1200;
const ITEMS = 40;

export default async function (): Promise<BenchRow[]> {
  const userData = process.env.ORBELO_USER_DATA;
  const folder = mkdtempSync(join(tmpdir(), 'orbelo-bench-'));
  process.env.ORBELO_USER_DATA = folder;
  try {
    const sessionIds = Array.from({ length: SESSIONS }, (_, number) =>
      writeLecture(folder, number),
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
  } finally {
    rmSync(folder, { recursive: true, force: true });
    if (userData === undefined) delete process.env.ORBELO_USER_DATA;
    else process.env.ORBELO_USER_DATA = userData;
  }
}

function writeLecture(userData: string, number: number): string {
  const id = `lecture-${number}`;
  const path = join(userData, 'sessions', id);
  mkdirSync(path, { recursive: true });
  const write = (name: string, content: object) =>
    writeFileSync(
      join(path, name),
      JSON.stringify({ schemaVersion: 1, sessionId: id, ...content }),
    );
  write('session.json', {
    id,
    title: `Lecture ${number}`,
    startedAt: new Date(Date.UTC(2026, 0, 1) - number * 86_400_000).toISOString(),
    status: 'ready',
    sources: ['mic'],
    producedBy: 'orbelo@1.0.0',
    space: 'study',
  });
  write('extractions.json', {
    extractions: [{ id: 'primary', lensId: 'student', createdAt: '', updatedAt: '' }],
  });
  write('transcript.json', {
    speakers: [{ id: 's1' }],
    utterances: Array.from({ length: UTTERANCES }, (_, place) => ({
      id: `u${place}`,
      speakerId: 's1',
      startSec: place * 6,
      endSec: place * 6 + 5,
      text: 'What a lecturer says within some seconds, about a dozen words each time',
    })),
  });
  const artifact = (artifactTypeId: string, fields: (item: number) => Record<string, string>) =>
    write(`${artifactTypeId}.json`, {
      extractionId: 'primary',
      artifactTypeId,
      items: Array.from({ length: ITEMS }, (_, item) => ({
        id: `a${item}`,
        fields: fields(item),
        sources: [`u${item * 20}`],
        reviewed: false,
      })),
    });
  const concept = (item: number) => `Concept ${(number * 7 + item) % 250}`;
  const text =
    'One or two sentences that say what it is, as a student would want to read them later.';
  artifact('key_concepts', (item) => ({ term: concept(item), definition: text }));
  artifact('topics', (item) => ({ name: `Topic ${number} ${item}`, summary: text }));
  artifact('flashcards', (item) => ({ front: concept(item), back: text }));
  artifact('concept_relations', (item) => ({
    from: concept(item),
    relation: 'explains',
    to: concept(item + 1),
  }));
  write('mentions.json', {
    items: Array.from({ length: ITEMS }, (_, item) => ({
      id: `m${item}`,
      kind: 'organization',
      name: `Institute ${item}`,
      sources: [],
      reviewed: false,
    })),
  });
  return id;
}
