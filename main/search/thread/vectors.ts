import { type Among, IS_AMONG } from './among';
import { type Index, VECTOR_TABLE, withIndex } from './database';

/** What a query is about, as the model that made the chunks' vectors sees it. */
export interface Meaning {
  model: string;
  vector: Float32Array;
}

const MOST_HITS = 100;
/** Something is always nearest; past this distance it is about something else. */
const FARTHEST = 0.6;

/** The chunks that are about the same, nearest first, by the session's row that each belongs to. */
export function nearestChunks(
  { db, hasVectorTable }: Index,
  among: Among,
  { model, vector }: Meaning,
): Map<number, number[]> {
  const bySession = new Map<number, number[]>();
  if (!hasVectorTable) return bySession;
  const nearest = db
    .prepare(
      `SELECT chunk_id, distance FROM chunk_vectors
       WHERE embedding MATCH @vector AND k = ${MOST_HITS}
         AND chunk_id IN (SELECT c.id FROM chunks c JOIN sessions s ON s.id = c.session
           WHERE c.embed_model = @model AND c.kind IN (SELECT value FROM json_each(@kinds))
             AND ${IS_AMONG})
       ORDER BY distance`,
    )
    .raw()
    .all({ ...among, vector, model }) as [number, number][];
  const sessionOf = db.prepare('SELECT session FROM chunks WHERE id = ?').pluck();
  for (const [chunkId, distance] of nearest) {
    if (distance > FARTHEST) break;
    const session = sessionOf.get(chunkId) as number;
    bySession.set(session, [...(bySession.get(session) ?? []), chunkId]);
  }
  return bySession;
}

/** Whether a search by meaning could find anything. */
export function hasVectors(model: string): boolean {
  return withIndex(
    ({ db, hasVectorTable }) =>
      hasVectorTable &&
      db.prepare('SELECT 1 FROM chunks WHERE embed_model = ? LIMIT 1').get(model) !== undefined,
  );
}

export interface VectorCounts {
  available: boolean;
  embedded: number;
  total: number;
}

export function vectorCounts(model: string): VectorCounts {
  return withIndex(({ db, hasVectorTable }) => {
    const counts = db
      .prepare(
        `SELECT (SELECT count(*) FROM chunks WHERE embed_model = ?) AS embedded,
           (SELECT count(*) FROM chunks) AS total`,
      )
      .get(model) as Omit<VectorCounts, 'available'>;
    return { available: hasVectorTable, ...counts };
  });
}

/**
 * Drops all vectors when another model has made some, and those whose chunk is gone. To look for these
 * takes a moment, so they stay until there is something to add.
 */
export function keepVectorsOf(model: string): void {
  withIndex(({ db }) =>
    db.transaction(() => {
      if (db.prepare('SELECT 1 FROM chunks WHERE embed_model <> ? LIMIT 1').get(model)) {
        db.exec(`DROP TABLE chunk_vectors; ${VECTOR_TABLE}`);
        db.exec('UPDATE chunks SET embed_model = NULL WHERE embed_model IS NOT NULL');
      } else if (db.prepare('SELECT 1 FROM chunks WHERE embed_model IS NULL LIMIT 1').get()) {
        db.exec('DELETE FROM chunk_vectors WHERE chunk_id NOT IN (SELECT id FROM chunks)');
      }
    })(),
  );
}

export interface TextToEmbed {
  id: number;
  text: string;
}

export function textsToEmbed(count: number): TextToEmbed[] {
  return withIndex(
    ({ db }) =>
      db
        .prepare('SELECT id, text FROM chunks WHERE embed_model IS NULL LIMIT ?')
        .all(count) as TextToEmbed[],
  );
}

/** A chunk may have gone while its text was with the model. */
export function storeVectors(model: string, vectors: { id: number; vector: Float32Array }[]): void {
  withIndex(({ db }) => {
    const mark = db.prepare(
      'UPDATE chunks SET embed_model = ? WHERE id = ? AND embed_model IS NULL',
    );
    const insert = db.prepare('INSERT INTO chunk_vectors (chunk_id, embedding) VALUES (?, ?)');
    db.transaction(() => {
      for (const { id, vector } of vectors) {
        // The extension takes no other number as an id.
        if (mark.run(model, id).changes > 0) insert.run(BigInt(id), vector);
      }
    })();
  });
}
