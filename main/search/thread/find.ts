import { SEARCH_KINDS } from '../../../shared/choices';
import type { SearchKind, SearchResult } from '../../../shared/contracts/search';
import type { Space } from '../../../shared/session';
import { separated, wordsIn } from '../words';
import { type Among, IS_AMONG } from './among';
import type { Chunk, Span } from './chunks';
import { type Index, withIndex } from './database';
import { beginningOf, snippetOf } from './snippets';
import { type Meaning, nearestChunks } from './vectors';

export interface Search {
  query: string;
  limit: number;
  kinds: SearchKind[];
  space?: Space;
  sessionIds?: string[];
  /** With a person, only what names them by one of these or is linked to them. */
  scopeTerms?: string[];
  personId?: string;
  meaning?: Meaning;
}

const MOST_WORDS = 32;
const MOST_SNIPPETS = 3;
/** With hits by meaning, a session far down in one list can still come first. */
const FEWEST_TO_FUSE = 200;

export function findSessions(search: Search): { results: SearchResult[]; madeMs: number } {
  return withIndex((index) => {
    const { limit, meaning } = search;
    const among: Among = {
      // A title counts whatever is searched, though it is never shown as a snippet.
      kinds: JSON.stringify(['title', ...search.kinds]),
      space: search.space ?? null,
      sessionIds: search.sessionIds ? JSON.stringify(search.sessionIds) : null,
    };
    const wanted = whatIsWanted(search);
    const alike = meaning ? nearestChunks(index, among, meaning) : new Map<number, number[]>();
    const most = meaning ? Math.max(limit, FEWEST_TO_FUSE) : limit;
    const byWord = wanted.person
      ? sessionsOfPerson(index, among, search, wanted)
      : sessionsWith(index, among, search, wanted, most);
    const found = bestSessions(index, [byWord, [...alike.keys()]], limit);
    return {
      results: found.map(({ row, ...session }) => ({
        ...session,
        ...placesIn(index, among, wanted, row, alike.get(row) ?? []),
      })),
      madeMs: index.madeMs,
    };
  });
}

// ---- What is looked for

interface Wanted {
  words: string[];
  /** Where each word begins in a text. */
  beginnings: RegExp[];
  person?: {
    terms: string[][];
    isNamedIn(chunk: ChunkRow): boolean;
  };
}

interface ChunkRow {
  id: number;
  kind: Chunk['kind'];
  text: string;
  personId: string | null;
}

function whatIsWanted({ query, scopeTerms, personId }: Search): Wanted {
  const words = [...new Set(wordsIn(query).slice(0, MOST_WORDS))];
  const beginnings = words.map((word) => beginningOf([word]));
  if (!scopeTerms) return { words, beginnings };
  const terms = scopeTerms.map(wordsIn).filter((term) => term.length > 0);
  const names = terms.map(beginningOf);
  const isNamedIn = (chunk: ChunkRow) =>
    (personId !== undefined && chunk.personId === personId) ||
    names.some((name) => name.test(chunk.text));
  return {
    words,
    // Without a query, the places of interest are those that name the person.
    beginnings: words.length > 0 ? beginnings : names,
    person: { terms, isNamedIn },
  };
}

// ---- Sessions by their words, best first

/** The words may stand in different places of a session. */
function sessionsWith(
  { db }: Index,
  { space, sessionIds }: Among,
  { kinds }: Search,
  { words, person }: Wanted,
  most: number,
): number[] {
  const named = person?.terms.map(phrase).join(' OR ');
  const query = words.map((word) => phrase([word])).join(' ');
  const phrases = named && query ? `(${named}) AND (${query})` : named || query;
  if (!phrases) return [];
  // SQLite is slower with columns named, so they are only when it matters.
  const isAnyKind = kinds.length === SEARCH_KINDS.length;
  const match = isAnyKind ? phrases : `{title ${kinds.join(' ')}} : (${phrases})`;
  // The first letter that somebody types says nothing yet, and to weigh it would take the longest.
  const isLetter = words.length === 1 && /^\p{Script=Latin}$/u.test(words[0]!);
  return db
    .prepare(
      `SELECT s.id FROM words JOIN sessions s ON s.id = words.rowid
       WHERE words MATCH @match AND ${IS_AMONG}
       ORDER BY CASE WHEN @isLetter THEN 0 ELSE bm25(words, 4, 1, 2, 2, 2, 2) END,
         s.started_at DESC LIMIT @most`,
    )
    .pluck()
    .all({ match, space, sessionIds, most, isLetter: Number(isLetter) }) as number[];
}

/** Quoted, so that no word is read as an operator. The last one may go on. */
function phrase(words: string[]): string {
  return `"${separated(words.join(' ')).trim()}"*`;
}

/**
 * Sessions in which one chunk names the person and holds the whole query; then those whose mentions
 * are linked to them, whatever they're called there.
 */
function sessionsOfPerson(index: Index, among: Among, search: Search, wanted: Wanted): number[] {
  const { personId, kinds, limit } = search;
  const { words, beginnings, person } = wanted;
  const holdsQuery = ({ text }: ChunkRow) =>
    words.length === 0 || beginnings.every((beginning) => beginning.test(text));
  const found = new Set<number>();
  const named = person!.terms.length > 0 ? sessionsWith(index, among, search, wanted, -1) : [];
  for (const session of named) {
    if (found.size === limit) return [...found];
    const chunks = chunksOf(index, among, session);
    if (chunks.some((chunk) => person!.isNamedIn(chunk) && holdsQuery(chunk))) found.add(session);
  }
  if (!personId || !kinds.includes('mention')) return [...found];
  const linked = index.db
    .prepare(
      `SELECT c.session, c.text FROM chunks c JOIN sessions s ON s.id = c.session
       WHERE c.person_id = @personId AND ${IS_AMONG}
       ORDER BY s.started_at DESC`,
    )
    .all({ ...among, personId }) as (ChunkRow & { session: number })[];
  for (const mention of linked) if (holdsQuery(mention)) found.add(mention.session);
  return [...found];
}

// ---- Ranking

type SessionRecord = Pick<
  SearchResult,
  'sessionId' | 'sessionTitle' | 'startedAt' | 'status' | 'score'
> & { row: number };

/** What stands high in several lists comes first, though their own measures can't be compared. */
function bestSessions({ db }: Index, lists: number[][], limit: number): SessionRecord[] {
  const scores = new Map<number, number>();
  for (const list of lists) {
    for (const [place, row] of list.entries()) {
      scores.set(row, (scores.get(row) ?? 0) + 1 / (60 + place + 1));
    }
  }
  const record = db.prepare(
    `SELECT session_id AS sessionId, title AS sessionTitle, started_at AS startedAt, status
     FROM sessions WHERE id = ?`,
  );
  return [...scores]
    .map(([row, score]) => ({ ...(record.get(row) as SessionRecord), row, score }))
    .sort((a, b) => b.score - a.score || b.startedAt.localeCompare(a.startedAt))
    .slice(0, limit);
}

// ---- Where in a session it was found

function chunksOf({ db }: Index, { kinds }: Among, session: number): ChunkRow[] {
  return db
    .prepare(
      `SELECT id, kind, text, person_id AS personId FROM chunks
       WHERE session = @session AND kind IN (SELECT value FROM json_each(@kinds)) ORDER BY id`,
    )
    .all({ session, kinds }) as ChunkRow[];
}

function placesIn(
  index: Index,
  among: Among,
  { words: asked, beginnings, person }: Wanted,
  session: number,
  alike: number[],
): Pick<SearchResult, 'totalMatches' | 'snippets'> {
  // When only a person is asked for, being linked to them is enough, whatever they're called there.
  const fewest = person && asked.length === 0 ? 1 : 0;
  const chunks = chunksOf(index, among, session)
    .filter((chunk) => !person || person.isNamedIn(chunk))
    .map((chunk) => {
      const words = beginnings.filter((beginning) => beginning.test(chunk.text)).length;
      return { ...chunk, words: Math.max(words, fewest) };
    });
  const most = Math.max(...chunks.map(({ words }) => words));
  const byWord = chunks.filter(({ words }) => words > 0).sort((a, b) => b.words - a.words);
  const byMeaning = alike.map((id) => chunks.find((chunk) => chunk.id === id)!);
  return {
    totalMatches: most > 0 ? byWord.filter(({ words }) => words === most).length : alike.length,
    snippets: [...new Set([...byWord, ...byMeaning])]
      .filter(({ kind }) => kind !== 'title')
      .slice(0, MOST_SNIPPETS)
      .map((chunk) => readSnippet(index, chunk, beginnings)),
  };
}

function readSnippet(
  { db }: Index,
  { id, kind, text }: ChunkRow,
  beginnings: RegExp[],
): SearchResult['snippets'][number] {
  const snippet = snippetOf(text, beginnings);
  const spans = db.prepare('SELECT spans FROM chunks WHERE id = ?').pluck().get(id) as
    | string
    | null;
  const shown = { kind: kind as SearchKind, text: snippet.text };
  if (!spans) return shown;
  const said = (JSON.parse(spans) as Span[]).findLast(([offset]) => offset <= snippet.offset)!;
  return { ...shown, utteranceId: said[1], atSec: said[2] };
}
