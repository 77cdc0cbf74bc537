import type { SearchKind, SearchResult } from '../../../shared/contracts/search';
import type { Space } from '../../../shared/session';
import { wordsIn } from '../words';
import type { Chunk, Span } from './chunks';
import { type Index, withIndex } from './database';
import { snippetOf, wordBeginnings } from './snippets';
import { type Meaning, nearestChunks } from './vectors';

export interface Search {
  query: string;
  limit: number;
  kinds: SearchKind[];
  space?: Space;
  /** With a person, only what names them by one of these or is linked to them. */
  scopeTerms?: string[];
  personId?: string;
  meaning?: Meaning;
}

/** A chunk that was found; a list of them has the best first. */
export type Hit = [chunkId: number, sessionId: string, kind: Chunk['kind']];

const MOST_WORDS = 32;
const MOST_SNIPPETS = 3;

export function findSessions(search: Search): { results: SearchResult[]; madeMs: number } {
  return withIndex((index) => {
    const words = wordsIn(search.query).slice(0, MOST_WORDS);
    const scope = search.scopeTerms?.map(wordsIn).filter((term) => term.length > 0);
    const among: Among = {
      // A title counts whatever is searched, though it is never shown as a snippet.
      kinds: JSON.stringify(['title', ...search.kinds]),
      space: search.space ?? null,
    };
    const hits = fuse(
      scope ? hitsOfPerson(index, among, search, words, scope) : matching(index, among, all(words)),
      search.meaning ? nearestChunks(index, among, search.meaning) : [],
    );
    const beginnings = wordBeginnings(words.length > 0 ? words.map((word) => [word]) : scope);
    return {
      results: bestSessions(index, hits, search.limit).map(({ session, chunks }) => ({
        ...session,
        score: chunks[0]!.score,
        totalMatches: chunks.length,
        snippets: chunks
          .filter(({ kind }) => kind !== 'title')
          .slice(0, MOST_SNIPPETS)
          .map(({ id }) => readSnippet(index, id, beginnings)),
      })),
      madeMs: index.madeMs,
    };
  });
}

// ---- Hits

/** The chunks that may be hits at all, as the statements take it. */
export interface Among {
  kinds: string;
  space: Space | null;
}

function matching({ db }: Index, among: Among, match: string): Hit[] {
  return db
    .prepare(
      `SELECT c.id, c.session_id, c.kind FROM chunks_fts JOIN chunks c ON c.id = chunks_fts.rowid
       WHERE chunks_fts MATCH @match AND c.kind IN (SELECT value FROM json_each(@kinds))
         AND (@space IS NULL OR c.session_id IN (SELECT session_id FROM sessions WHERE space = @space))
       ORDER BY bm25(chunks_fts) * CASE c.kind WHEN 'title' THEN 2 ELSE 1 END, c.id`,
    )
    .raw()
    .all({ ...among, match }) as Hit[];
}

/** What names the person, then the mentions that are linked to them, whatever they're called there. */
function hitsOfPerson(
  index: Index,
  among: Among,
  { kinds, personId }: Search,
  words: string[],
  scope: string[][],
): Hit[] {
  const named = scope.map(phrase).join(' OR ');
  const query = all(words);
  const hits = named ? matching(index, among, query ? `(${named}) AND (${query})` : named) : [];
  if (!personId || !kinds.includes('mention')) return hits;
  const linked = index.db
    .prepare(
      `SELECT id, session_id, kind FROM chunks WHERE person_id = @personId
         AND (@space IS NULL OR session_id IN (SELECT session_id FROM sessions WHERE space = @space))
         AND (@match IS NULL OR id IN (SELECT rowid FROM chunks_fts WHERE chunks_fts MATCH @match))
       ORDER BY id`,
    )
    .raw()
    .all({ personId, space: among.space, match: query || null }) as Hit[];
  const known = new Set(hits.map(([id]) => id));
  return [...hits, ...linked.filter(([id]) => !known.has(id))];
}

function all(words: string[]): string {
  return words.map((word) => phrase([word])).join(' ');
}

/** Quoted, so that no word is read as an operator. The last one may go on. */
function phrase(words: string[]): string {
  return `"${words.join(' ')}"*`;
}

// ---- Ranking

interface RankedChunk {
  id: number;
  sessionId: string;
  kind: Chunk['kind'];
  score: number;
}

/**
 * What stands high in both lists comes first, though their own measures can't be compared. Words can
 * hit hundreds of thousands of chunks, meaning only a few.
 */
function fuse(byWord: Hit[], byMeaning: Hit[]): RankedChunk[] {
  const alike = new Map(byMeaning.map((hit, place) => [hit[0], ranked(hit, place)]));
  const chunks = byWord.map((hit, place) => {
    const chunk = ranked(hit, place);
    chunk.score += alike.get(chunk.id)?.score ?? 0;
    alike.delete(chunk.id);
    return chunk;
  });
  if (byMeaning.length === 0) return chunks;
  return [...chunks, ...alike.values()].sort((a, b) => b.score - a.score);
}

function ranked([id, sessionId, kind]: Hit, place: number): RankedChunk {
  return { id, sessionId, kind, score: 1 / (60 + place + 1) };
}

type SessionRecord = Pick<SearchResult, 'sessionId' | 'sessionTitle' | 'startedAt' | 'status'>;

function bestSessions(
  { db }: Index,
  chunks: RankedChunk[],
  limit: number,
): { session: SessionRecord; chunks: RankedChunk[] }[] {
  const bySession = new Map<string, RankedChunk[]>();
  for (const chunk of chunks) {
    const others = bySession.get(chunk.sessionId);
    if (others) others.push(chunk);
    else bySession.set(chunk.sessionId, [chunk]);
  }
  const record = db.prepare(
    `SELECT session_id AS sessionId, title AS sessionTitle, started_at AS startedAt, status
     FROM sessions WHERE session_id = ?`,
  );
  return [...bySession]
    .map(([sessionId, chunks]) => ({ session: record.get(sessionId) as SessionRecord, chunks }))
    .sort(
      (a, b) =>
        b.chunks[0]!.score - a.chunks[0]!.score ||
        b.session.startedAt.localeCompare(a.session.startedAt),
    )
    .slice(0, limit);
}

function readSnippet(
  { db }: Index,
  chunkId: number,
  beginnings: RegExp | null,
): SearchResult['snippets'][number] {
  const { kind, text, spans } = db
    .prepare('SELECT kind, text, spans FROM chunks WHERE id = ?')
    .get(chunkId) as { kind: SearchKind; text: string; spans: string | null };
  const snippet = snippetOf(text, beginnings);
  if (!spans) return { kind, text: snippet.text };
  const said = (JSON.parse(spans) as Span[]).findLast(([offset]) => offset <= snippet.offset)!;
  return { kind, text: snippet.text, utteranceId: said[1], atSec: said[2] };
}
