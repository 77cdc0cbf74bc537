import { readdir, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type Track, trackDir } from '../../store/sessionFolder';
import { SAMPLE_RATE, wavSeconds } from './wav';

export const CHUNK_SECONDS = 5;
export const CHUNK_SAMPLES = CHUNK_SECONDS * SAMPLE_RATE;

/** An hour of missing chunks was never recorded: such numbers come from something else. */
const MOST_LOST_CHUNKS = 720;

export interface Chunk {
  index: number;
  path: string;
  bytes: number;
  mtimeMs: number;
  /** Where the chunk begins in recorded time. */
  startSec: number;
}

/** The chunks of a track, by rising number; none when it was not recorded. */
export async function listChunks(sessionId: string, track: Track): Promise<Chunk[]> {
  const files = await Promise.all(
    (await chunkFiles(sessionId, track)).map(async ({ index, path }) => {
      const { size, mtimeMs } = await stat(path);
      return { index, path, bytes: size, mtimeMs };
    }),
  );
  return placeChunks(files);
}

/** One more than the highest number, so that no chunk is ever written over. */
export async function nextChunkIndex(sessionId: string, track: Track): Promise<number> {
  return ((await chunkFiles(sessionId, track)).at(-1)?.index ?? -1) + 1;
}

export function chunkPath(sessionId: string, track: Track, index: number): string {
  return join(trackDir(sessionId, track), `${String(index).padStart(6, '0')}.wav`);
}

/**
 * Once written, a chunk survives even a power cut. One that can't be written whole, as on a full disk,
 * leaves no part behind: it counts as lost, so that the sound after it stays in its place.
 */
export async function writeChunkFile(path: string, wav: Uint8Array): Promise<void> {
  try {
    await writeFile(path, wav, { flush: true });
  } catch (error) {
    await rm(path, { force: true }).catch(() => {});
    throw error;
  }
}

/** A chunk that never arrived keeps its 5 s, so that what follows stays in step with the clock. */
export function placeChunks<T extends Pick<Chunk, 'index' | 'bytes'>>(
  chunks: T[],
): (T & { startSec: number })[] {
  const lost = (chunks.at(-1)?.index ?? -1) + 1 - chunks.length;
  const lostSec = lost <= MOST_LOST_CHUNKS ? CHUNK_SECONDS : 0;
  let endSec = 0;
  return chunks.map((chunk, place) => {
    const before = place === 0 ? -1 : chunks[place - 1]!.index;
    const startSec = endSec + (chunk.index - before - 1) * lostSec;
    endSec = startSec + wavSeconds(chunk.bytes);
    return { ...chunk, startSec };
  });
}

async function chunkFiles(sessionId: string, track: Track) {
  const folder = trackDir(sessionId, track);
  const names = await readdir(folder).catch((error) => {
    if (error.code === 'ENOENT') return [];
    throw error;
  });
  return names
    .filter((name) => /^\d+\.wav$/.test(name))
    .map((name) => ({ index: Number.parseInt(name, 10), path: join(folder, name) }))
    .sort((a, b) => a.index - b.index);
}
