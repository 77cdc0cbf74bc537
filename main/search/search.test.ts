import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { beforeAll, expect, test, vi } from 'vitest';
import { platform } from '../../platform';
import { buildThread } from '../core/testThread';
import { sessionDir, userDataFile } from '../store/foundations';
import { deleteSession } from '../store/sessions';
import { document, mention, writeSession } from '../store/testSessions';
import { setSemantic } from './embeddings';
import { reconcileIndex } from './reconcile';
import { type SearchOptions, search } from './search';

beforeAll(async () => {
  await buildThread('main/search/thread/index.ts', 'search-index.js');
  await mkdir(userDataFile('sqlite-vec'));
  await writeFile(userDataFile('sqlite-vec', 'vec0.so'), 'no library');
  vi.spyOn(platform.app, 'resourcesPath').mockReturnValue(userDataFile());
  const earlierIndex = new Database(userDataFile('index.sqlite'));
  earlierIndex.exec('CREATE TABLE sessions (session_id TEXT PRIMARY KEY); PRAGMA user_version = 1');
  earlierIndex.close();
  await writeSession(
    'call',
    { title: 'Call with Molde' },
    {
      'transcript.json': said(
        'Good morning, is this the harbour?',
        'Yes.',
        'Then we need the certificate before we pour any concrete at all, or is a photo enough?',
      ),
      'decisions.json': list('call', { text: 'A photo is enough', rationale: 'Åse said so' }),
      'mentions.json': document('call', {
        items: [
          mention('m1', 'person', 'The boss', { personId: 'p1' }),
          mention('m2', 'person', 'Nobody', { dismissed: true }),
        ],
      }),
    },
  );
  await writeSession(
    'costs',
    { title: 'Certificate' },
    {
      'summary.md': '# Costs\n\n- The **certificate** for R&D costs [more](http://price.invalid)\n',
      'tasks.json': list('costs', { title: 'Ask Anna Berg', notes: 'about the café' }),
    },
  );
  await writeSession('half', { title: 'Half' }, { 'tasks.json': '{', 'summary.md': 'Still here' });
  await writeSession(
    'asia',
    {},
    {
      'transcript.json': said(
        `${'あ'.repeat(60)}。きのうの会議で予算について話しました。`,
        '我们昨天讨论了预算问题。',
        'เมื่อวานนี้เราประชุมเรื่องงบประมาณกัน',
      ),
    },
  );
  await writeSession('damaged', {}, { 'session.json': '{', 'summary.md': 'certificate' });
  await reconcileIndex();
});

test.each<{ query: string; options?: SearchOptions; finds: string[] }>([
  { query: 'certif', finds: ['costs', 'call'] },
  { query: 'CONCRETE  photo', finds: ['call'] },
  { query: 'concrete café', finds: [] },
  { query: 'molde concrete enough', finds: ['call'] },
  { query: '予算', finds: ['asia'] },
  { query: '算予', finds: [] },
  { query: '预算 讨论', finds: ['asia'] },
  { query: 'งบประมาณ', finds: ['asia'] },
  { query: 'cafe\u0301', finds: ['costs'] },
  { query: 'cafe', finds: [] },
  { query: 'åse', finds: ['call'] },
  { query: 'r&d costs more', finds: ['costs'] },
  { query: 'price', finds: [] },
  { query: 'nobody', finds: [] },
  { query: 'still', finds: ['half'] },
  { query: 'certificate OR café', finds: [] },
  { query: '"concrete" AND* (text:', finds: [] },
  { query: "'; DROP TABLE chunks; --", finds: [] },
  { query: ' "*" - ( ', finds: [] },
  { query: 'certificate', options: { kinds: ['transcript'] }, finds: ['costs', 'call'] },
  { query: 'photo', options: { kinds: ['summary', 'task'] }, finds: [] },
  {
    query: '',
    options: { personId: 'p1', scopeTerms: ['Anna Berg', 'Annie', '!'] },
    finds: ['costs', 'call'],
  },
  { query: 'boss', options: { personId: 'p1', scopeTerms: ['Anna Berg'] }, finds: ['call'] },
  { query: 'café', options: { personId: 'p1', scopeTerms: ['Anna Berg'] }, finds: ['costs'] },
  { query: '', options: { personId: 'p1', scopeTerms: ['-'], kinds: ['task'] }, finds: [] },
])('"$query" $options finds $finds', async ({ query, options, finds }) => {
  expect((await search(query, options)).map(({ sessionId }) => sessionId)).toEqual(finds);
});

test('without the vector extension search goes by words, and says so', async () => {
  expect(await setSemantic(true)).toMatchObject({ enabled: true, available: false });
  expect(await search('certificate')).toHaveLength(2);
});

test('a find says where it stands, with a few words around it', async () => {
  const [costs, call] = await search('certificate');
  expect(call).toMatchObject({
    sessionTitle: 'Call with Molde',
    status: 'ready',
    totalMatches: 1,
    snippets: [
      {
        kind: 'transcript',
        text: '…Then we need the certificate before we pour any concrete at all,…',
        utteranceId: 'u2',
        atSec: 20,
      },
    ],
  });
  // The title counts as a match, and isn't repeated as a snippet.
  expect(costs).toMatchObject({
    totalMatches: 2,
    snippets: [{ kind: 'summary', text: 'Costs The certificate for R&D costs more' }],
  });
  // A person is found under whatever name was linked to them.
  const [linked] = await search('', { personId: 'p1' });
  expect(linked).toMatchObject({ totalMatches: 1, snippets: [{ text: 'The boss' }] });
});

test('a sentence without blanks is cut between its characters', async () => {
  const [found] = await search('予算');
  const { text, utteranceId } = found!.snippets[0]!;
  expect(utteranceId).toBe('u0');
  expect(text).toMatch(/^…あ{32}。きのうの会議で予算について話しました。 我们/);
});

test('a space is searched before the list is cut', async () => {
  for (const id of ['one', 'two']) await writeSession(id, { title: 'Fjord' });
  const long = { 'summary.md': `${'Many other things '.repeat(20)} fjord` };
  await writeSession('lecture', { space: 'study' }, long);
  await reconcileIndex();
  const find = async (options: SearchOptions) =>
    (await search('fjord', { limit: 1, ...options })).map(({ sessionId }) => sessionId);
  expect(await find({})).not.toContain('lecture');
  expect(await find({ space: 'study' })).toEqual(['lecture']);
  expect(await find({ sessionIds: ['lecture', 'gone'] })).toEqual(['lecture']);
});

test('an edit is found by a search soon after, and leaves the other rows alone', async () => {
  const transcript = said('The ferry is late');
  await writeSession('edited', {}, { 'transcript.json': transcript, 'summary.md': 'Ferries' });
  await reconcileIndex();
  const before = rowsOf('edited');
  await writeFile(join(sessionDir('edited'), 'summary.md'), 'Timetables');
  await vi.waitFor(async () => expect(await search('timetable')).toHaveLength(1), 5000);
  expect(await search('ferries')).toEqual([]);
  expect(rowsOf('edited').filter((row) => before.includes(row))).toHaveLength(2);
});

test('a deleted session is gone at once, one that was taken away at the next look', async () => {
  for (const id of ['deleted', 'taken']) await writeSession(id, { title: 'Gondola' });
  await reconcileIndex();
  vi.spyOn(platform.system, 'moveToTrash').mockImplementation((path) =>
    rm(path, { recursive: true }),
  );
  await deleteSession('deleted', 'all');
  expect((await search('gondola')).map(({ sessionId }) => sessionId)).toEqual(['taken']);
  await rm(sessionDir('taken'), { recursive: true });
  await reconcileIndex();
  expect(await search('gondola')).toEqual([]);
});

test('an index that is damaged while it is used is made anew', async () => {
  const index = new Database(userDataFile('index.sqlite')).unsafeMode();
  index.exec('DELETE FROM words_data');
  index.close();
  expect(await search('certificate')).toHaveLength(2);
});

/** A transcript with an utterance every ten seconds. */
function said(...texts: string[]): object {
  const utterances = texts.map((text, number) => ({
    id: `u${number}`,
    speakerId: 's1',
    startSec: number * 10,
    endSec: number * 10 + 9,
    text,
  }));
  return document('any', { speakers: [], utterances });
}

function list(sessionId: string, ...items: object[]): object {
  const common = { sources: [], reviewed: false };
  return document(sessionId, {
    items: items.map((item, id) => ({ id: `i${id}`, ...common, ...item })),
  });
}

function rowsOf(sessionId: string): number[] {
  const index = new Database(userDataFile('index.sqlite'), { readonly: true });
  const rows = index
    .prepare('SELECT id FROM chunks WHERE session = (SELECT id FROM sessions WHERE session_id = ?)')
    .pluck()
    .all(sessionId);
  index.close();
  return rows as number[];
}
