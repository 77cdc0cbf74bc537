import { join } from 'node:path';
import Database from 'better-sqlite3';
import { reconcileIndex } from '../main/search/reconcile';
import { search } from '../main/search/search';
import { document, writeSession } from '../main/store/testSessions';
import { type BenchRow, measure } from './row';
import { withUserData } from './userData';

const SESSIONS = 2000;
/** An hour of talk. */
const UTTERANCES = 600;
const WORDS = 5000;

export default function (): Promise<BenchRow[]> {
  return withUserData(async (folder) => {
    for (let number = 0; number < SESSIONS; number++) await writeMeeting(number);
    return [
      await measure(`index ${SESSIONS} hours of talk, first time`, reconcileIndex),
      await measure('index them again, nothing changed', reconcileIndex),
      await measureSearch(folder, 'a rare word', words.at(-1)!),
      await measureSearch(folder, 'a word that all sessions have', words[0]!),
      await measureSearch(folder, 'one letter', 't'),
      await measureSearch(folder, 'two words', `${words[3]} ${words[40]}`),
    ];
  });
}

/** Beside SQLite's own time for the same words, since computers differ. */
async function measureSearch(folder: string, what: string, query: string): Promise<BenchRow> {
  await reconcileIndex();
  const row = await measure(`search for ${what}`, () => search(query));
  const index = new Database(join(folder, 'index.sqlite'), { readonly: true });
  const start = performance.now();
  index
    .prepare('SELECT rowid FROM words WHERE words MATCH ? ORDER BY bm25(words) LIMIT 50')
    .all(query.replace(/\w+/g, '"$&"*'));
  const bareMs = performance.now() - start;
  index.close();
  return { ...row, note: `limit 60 ms; the bare query ${bareMs.toFixed(0)} ms; ${row.note}` };
}

async function writeMeeting(number: number): Promise<void> {
  const id = `session-${number}`;
  const startedAt = new Date(Date.UTC(2026, 0, 1) - number * 3_600_000).toISOString();
  await writeSession(
    id,
    { title: `Meeting ${number}`, startedAt },
    {
      'transcript.json': document(id, {
        speakers: [{ id: 's1' }],
        utterances: Array.from({ length: UTTERANCES }, (_, place) => ({
          id: `u${place}`,
          speakerId: 's1',
          startSec: place * 6,
          endSec: place * 6 + 5,
          text: Array.from({ length: 12 }, word).join(' '),
        })),
      }),
    },
  );
}

const LETTERS = 'etaoinsrhldcumfpgwybvk';

/** Short ones come first, as in a language. */
const words = Array.from({ length: WORDS }, (_, number) => {
  const letters = (number + LETTERS.length).toString(LETTERS.length);
  return [...letters].map((digit) => LETTERS[Number.parseInt(digit, LETTERS.length)]).join('');
});

let said = 0;

/** Few words are said all the time, and many hardly ever. */
function word(): string {
  said = (said * 1103515245 + 12345) % 2 ** 31;
  return words[Math.floor(WORDS * (said / 2 ** 31) ** 4)]!;
}
