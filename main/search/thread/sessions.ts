import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { SEARCH_KINDS } from '../../../shared/choices';
import type { Session } from '../../../shared/session';
import { parseSessionFile } from '../../../shared/sessionFiles';
import { isMissing } from '../../core/files';
import { separated } from '../words';
import { type Chunk, readChunks } from './chunks';
import { type Index, sessionsRoot, withIndex } from './database';

/**
 * Forgets the sessions that are gone, and names those whose files aren't as they were read: the newest
 * first, as their ids begin with the date.
 */
export function changedSessions(): { changed: string[]; madeMs: number } {
  return withIndex((index) => {
    const rows = index.db.prepare('SELECT session_id, sig FROM sessions').raw().all();
    const known = new Map(rows as [string, string][]);
    const changed: string[] = [];
    for (const name of namesIn(sessionsRoot).sort().reverse()) {
      const sig = computeSig(join(sessionsRoot, name));
      if (!sig) continue;
      if (known.get(name) !== sig) changed.push(name);
      known.delete(name);
    }
    for (const gone of known.keys()) forget(index, gone);
    return { changed, madeMs: index.madeMs };
  });
}

/** Takes in what the session's files hold now. One without a readable record is forgotten. */
export function indexSession(sessionId: string): void {
  withIndex((index) => {
    const dir = join(sessionsRoot, sessionId);
    // Taken before the files are read: what changes meanwhile then shows next time.
    const sig = computeSig(dir);
    const session = readRecord(dir);
    // A folder copied in the file manager still carries the original's id.
    if (!sig || session?.id !== sessionId) return forget(index, sessionId);
    const chunks = readChunks(dir, session);
    index.db.transaction(() => {
      const row = keepRecord(index, session, sig);
      if (replaceChunks(index, row, chunks)) replaceWords(index, row, chunks);
    })();
  });
}

export function removeSession(sessionId: string): void {
  withIndex((index) => forget(index, sessionId));
}

const INDEXED_FILES = [
  'session.json',
  'transcript.json',
  'summary.md',
  'tasks.json',
  'decisions.json',
  'mentions.json',
];

/** Differs once one of the files has changed; null when the folder holds no session. */
function computeSig(sessionDir: string): string | null {
  try {
    const stats = INDEXED_FILES.map((file) =>
      statSync(join(sessionDir, file), { throwIfNoEntry: false }),
    );
    if (!stats[0]) return null;
    return stats.map((found) => (found ? `${found.mtimeMs} ${found.size}` : '-')).join();
  } catch {
    return null; // a stray file, or a folder that may not be read
  }
}

function readRecord(sessionDir: string): Session | null {
  try {
    return parseSessionFile('session.json', readFileSync(join(sessionDir, 'session.json'), 'utf8'));
  } catch {
    return null;
  }
}

/** Answers the session's row. */
function keepRecord({ db }: Index, session: Session, sig: string): number {
  const { id, title, startedAt, status, space } = session;
  return db
    .prepare(
      `INSERT INTO sessions (session_id, sig, title, started_at, status, space)
       VALUES (@id, @sig, @title, @startedAt, @status, @space)
       ON CONFLICT (session_id) DO UPDATE SET sig = excluded.sig, title = excluded.title,
         started_at = excluded.started_at, status = excluded.status, space = excluded.space
       RETURNING id`,
    )
    .pluck()
    .get({ id, sig, title, startedAt, status, space }) as number;
}

/** Chunks that are as before keep their row, and with it their vector. False when all are. */
function replaceChunks({ db }: Index, session: number, chunks: Chunk[]): boolean {
  const before = new Map<string, number[]>();
  const rows = db
    .prepare('SELECT id, kind, text, person_id, spans FROM chunks WHERE session = ?')
    .raw()
    .iterate(session) as IterableIterator<[number, ...string[]]>;
  for (const [id, ...columns] of rows) {
    const key = JSON.stringify(columns);
    before.set(key, [...(before.get(key) ?? []), id]);
  }
  const insert = db.prepare(
    'INSERT INTO chunks (session, kind, text, person_id, spans) VALUES (?, ?, ?, ?, ?)',
  );
  let isChanged = false;
  for (const { kind, text, personId, spans } of chunks) {
    const columns = [kind, text, personId ?? null, spans ? JSON.stringify(spans) : null];
    if (before.get(JSON.stringify(columns))?.pop()) continue;
    insert.run(session, ...columns);
    isChanged = true;
  }
  const remove = db.prepare('DELETE FROM chunks WHERE id = ?');
  for (const id of [...before.values()].flat()) {
    remove.run(id);
    isChanged = true;
  }
  return isChanged;
}

function replaceWords({ db }: Index, session: number, chunks: Chunk[]): void {
  const textOf = (kind: Chunk['kind']) =>
    separated(
      chunks
        .filter((chunk) => chunk.kind === kind)
        .map(({ text }) => text)
        .join('\n'),
    );
  db.prepare('DELETE FROM words WHERE rowid = ?').run(session);
  db.prepare(
    `INSERT INTO words (rowid, ${WORD_COLUMNS.join()})
     VALUES (?, ${WORD_COLUMNS.map(() => '?').join()})`,
  ).run(session, ...WORD_COLUMNS.map(textOf));
}

const WORD_COLUMNS = ['title', ...SEARCH_KINDS] as const;

function forget({ db, hasVectorTable }: Index, sessionId: string): void {
  db.transaction(() => {
    const session = db
      .prepare('SELECT id FROM sessions WHERE session_id = ?')
      .pluck()
      .get(sessionId);
    if (session === undefined) return;
    if (hasVectorTable) {
      db.prepare(
        'DELETE FROM chunk_vectors WHERE chunk_id IN (SELECT id FROM chunks WHERE session = ?)',
      ).run(session);
    }
    db.prepare('DELETE FROM words WHERE rowid = ?').run(session);
    db.prepare('DELETE FROM sessions WHERE id = ?').run(session);
  })();
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch (error) {
    if (isMissing(error)) return []; // nothing recorded yet
    throw error;
  }
}
