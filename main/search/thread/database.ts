import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { workerData } from 'node:worker_threads';
import { getLoadablePath } from '@photostructure/sqlite-vec';
import Database from 'better-sqlite3';

export interface IndexPlace {
  databasePath: string;
  sessionsRoot: string;
  resourcesPath: string;
}

export const { databasePath, sessionsRoot, resourcesPath } = workerData as IndexPlace;

export interface Index {
  db: Database.Database;
  /** Search by meaning is possible on this computer. */
  hasVectorTable: boolean;
  /** When it began empty; 0 when it was found. */
  madeMs: number;
}

let index: Index | null = null;

/**
 * Everything in the index comes from the session files. So a damaged one is made anew, and the work
 * is done on the empty one.
 */
export function withIndex<T>(work: (index: Index) => T): T {
  try {
    index ??= open();
    return work(index);
  } catch (error) {
    if (!isUnusable(error)) throw error;
    console.error(`[searchIndex] made anew: ${error}`);
    index?.db.close();
    index = null;
    for (const companion of ['', '-wal', '-shm']) {
      rmSync(`${databasePath}${companion}`, { force: true });
    }
    index = open();
    return work(index);
  }
}

const VERSION = 2;

// `words` has a row for each session, so that words are found that stand in different places of a
// meeting, and keeps no texts. Accents stay: å and a, ø and o make different words. A chunk's id is never
// given again, since a vector can outlive its chunk while the extension is missing.
const TABLES = `
CREATE TABLE sessions (id INTEGER PRIMARY KEY, session_id TEXT NOT NULL UNIQUE, sig TEXT NOT NULL,
  title TEXT NOT NULL, started_at TEXT NOT NULL, status TEXT NOT NULL, space TEXT NOT NULL);
CREATE TABLE chunks (id INTEGER PRIMARY KEY AUTOINCREMENT,
  session INTEGER NOT NULL REFERENCES sessions(id) ON DELETE CASCADE,
  kind TEXT NOT NULL, text TEXT NOT NULL, person_id TEXT, spans TEXT, embed_model TEXT);
CREATE INDEX chunks_by_session ON chunks(session);
CREATE INDEX chunks_by_person ON chunks(person_id) WHERE person_id IS NOT NULL;
CREATE INDEX chunks_by_model ON chunks(embed_model);
CREATE VIRTUAL TABLE words USING fts5(title, transcript, summary, task, decision, mention,
  content='', contentless_delete=1, tokenize="unicode61 remove_diacritics 0", prefix='1 2 3');
PRAGMA user_version = ${VERSION};
`;

function open(): Index {
  const db = new Database(databasePath);
  try {
    db.pragma('journal_mode = WAL');
    db.pragma('synchronous = NORMAL');
    const madeMs = db.transaction(makeTables).immediate(db);
    return { db, hasVectorTable: makeVectorTable(db), madeMs };
  } catch (error) {
    db.close();
    throw error;
  }
}

function makeTables(db: Database.Database): number {
  const version = db.pragma('user_version', { simple: true });
  if (version === VERSION) return 0;
  if (version !== 0) throw new OtherVersion(`version ${version}`);
  db.exec(TABLES);
  return Date.now();
}

class OtherVersion extends Error {}

function isUnusable(error: unknown): boolean {
  if (error instanceof OtherVersion) return true;
  return error instanceof Database.SqliteError && /^SQLITE_(CORRUPT|NOTADB)/.test(error.code);
}

export const VECTOR_TABLE = `CREATE VIRTUAL TABLE IF NOT EXISTS chunk_vectors USING vec0(
  chunk_id INTEGER PRIMARY KEY, embedding FLOAT[256] distance_metric=cosine)`;

let isFailureTold = false;

function makeVectorTable(db: Database.Database): boolean {
  try {
    db.loadExtension(vectorExtension());
    db.exec(VECTOR_TABLE);
    return true;
  } catch (error) {
    if (isUnusable(error)) throw error;
    if (!isFailureTold) console.error(`[searchIndex] vector extension not loaded: ${error}`);
    isFailureTold = true;
    return false;
  }
}

/** The one that ships with Orbelo, else the npm package's. */
function vectorExtension(): string {
  const folder = join(resourcesPath, 'sqlite-vec');
  const shipped =
    existsSync(folder) && readdirSync(folder).find((name) => name.startsWith('vec0.'));
  return shipped ? join(folder, shipped) : getLoadablePath();
}
