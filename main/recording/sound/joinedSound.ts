import { createHash } from 'node:crypto';
import {
  type FileHandle,
  mkdir,
  open,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  writeFile,
} from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { inTurn, isMissing } from '../../core/files';
import { mapInParallel } from '../../core/sharedWork';
import { sessionDir } from '../../store/foundations';
import { type Track, trackDir } from '../../store/sessionFolder';
import { type Chunk, listChunks } from './chunks';
import { SAMPLE_RATE, WAV_HEADER_BYTES, wavHeader, wavSeconds } from './wav';

export interface JoinedSound {
  path: string;
  durationSec: number;
  /** The file was there already. */
  cached: boolean;
  /** Changes with the chunks it was made from. */
  sig: string;
}

const BLOCK_BYTES = 1 << 20;
const FILES_AT_ONCE = 4;

export async function hasAudioChunks(sessionId: string, track: Track): Promise<boolean> {
  try {
    return (await readdir(trackDir(sessionId, track))).some((name) => name.endsWith('.wav'));
  } catch (error) {
    if (isMissing(error)) return false;
    throw error;
  }
}

/** A whole track in one file, which is made anew when the chunks have changed; null without chunks. */
export async function concatSourceWav(
  sessionId: string,
  track: Track,
): Promise<JoinedSound | null> {
  const chunks = await listChunks(sessionId, track);
  if (chunks.length === 0) return null;
  const lines = chunks.map(({ path, bytes, mtimeMs }) => `${basename(path)} ${bytes} ${mtimeMs}`);
  return kept(cachePath(sessionId, `${track}.wav`), hashOf(lines), (dest) =>
    joinChunks(chunks, dest),
  );
}

/** Both tracks at once, or the one there is. */
export async function mixSessionAudio(sessionId: string): Promise<JoinedSound> {
  const mic = await concatSourceWav(sessionId, 'mic');
  const system = await concatSourceWav(sessionId, 'system');
  if (!mic || !system) {
    const only = mic ?? system;
    if (!only) throw new Error('no audio chunks to mix');
    return only;
  }
  return kept(cachePath(sessionId, 'mixed.wav'), hashOf([mic.sig, system.sig]), (dest) =>
    mixFiles([mic.path, system.path], dest),
  );
}

/** For sounds that are made from a session's own and may be deleted at any time. */
export function cachePath(sessionId: string, name: string): string {
  return join(sessionDir(sessionId), '.cache', name);
}

/**
 * Writes the chunks into one file, each at its place: the time of a chunk that never arrived is
 * silence. The file begins at `fromSec` of the track.
 */
export async function joinChunks(
  chunks: Pick<Chunk, 'path' | 'bytes' | 'startSec'>[],
  dest: string,
  fromSec = 0,
): Promise<void> {
  let end = WAV_HEADER_BYTES;
  const pieces = chunks.map(({ path, bytes, startSec }) => {
    const at = Math.max(end, WAV_HEADER_BYTES + 2 * Math.round((startSec - fromSec) * SAMPLE_RATE));
    // What a chunk that is still being written gets later doesn't count yet.
    const length = Math.max(0, bytes - WAV_HEADER_BYTES) & ~1;
    end = at + length;
    return { path, at, length };
  });
  const file = await open(dest, 'w');
  try {
    await file.write(wavHeader(end - WAV_HEADER_BYTES));
    await file.truncate(end); // what is never written reads as zeros
    await mapInParallel(pieces, FILES_AT_ONCE, (piece) => copySamples(piece, file));
  } finally {
    await file.close();
  }
}

async function copySamples(
  { path, at, length }: { path: string; at: number; length: number },
  dest: FileHandle,
): Promise<void> {
  const source = await open(path);
  try {
    // An imported recording is one chunk of any length.
    const block = Buffer.allocUnsafe(Math.min(BLOCK_BYTES, length));
    for (let done = 0; done < length; ) {
      const wanted = Math.min(block.length, length - done);
      const { bytesRead } = await source.read(block, 0, wanted, WAV_HEADER_BYTES + done);
      if (bytesRead === 0) break;
      await dest.write(block, 0, bytesRead, at + done);
      done += bytesRead;
    }
  } finally {
    await source.close();
  }
}

/** Makes the file unless it is there and was made from the same. Two calls never make it twice. */
function kept(
  path: string,
  sig: string,
  make: (dest: string) => Promise<void>,
): Promise<JoinedSound> {
  const recordPath = path.replace(/\.wav$/, '.json');
  return inTurn(path, async () => {
    const size = await sizeOf(path);
    if (size !== null && (await readSignature(recordPath)) === sig) {
      return { path, durationSec: wavSeconds(size), cached: true, sig };
    }
    await mkdir(dirname(path), { recursive: true });
    // A window may still read the old file, which stays whole when it is replaced.
    const temporaryPath = `${path}.tmp`;
    try {
      await make(temporaryPath);
      await rename(temporaryPath, path);
    } catch (error) {
      await rm(temporaryPath, { force: true });
      throw error;
    }
    const durationSec = wavSeconds((await stat(path)).size);
    await writeFile(recordPath, JSON.stringify({ sig, durationSec }));
    return { path, durationSec, cached: false, sig };
  });
}

async function mixFiles(paths: [string, string], dest: string): Promise<void> {
  const files: FileHandle[] = [];
  try {
    for (const path of paths) files.push(await open(path));
    files.push(await open(dest, 'w'));
    const [a, b, mixed] = files as [FileHandle, FileHandle, FileHandle];
    const end = Math.max((await a.stat()).size, (await b.stat()).size);
    await mixed.write(wavHeader(end - WAV_HEADER_BYTES));
    for (let at = WAV_HEADER_BYTES; at < end; at += BLOCK_BYTES) {
      const length = Math.min(BLOCK_BYTES, end - at);
      const [first, second] = await Promise.all([
        readBlock(a, at, length),
        readBlock(b, at, length),
      ]);
      for (let i = 0; i < first.length; i++) {
        first[i] = Math.max(-32768, Math.min(32767, first[i]! + second[i]!));
      }
      await mixed.write(first, 0, length, at);
    }
  } finally {
    await Promise.all(files.map((file) => file.close()));
  }
}

/** Silent after the file's end. */
async function readBlock(file: FileHandle, at: number, bytes: number): Promise<Int16Array> {
  const samples = new Int16Array(bytes / 2);
  await file.read(samples, 0, bytes, at);
  return samples;
}

function hashOf(lines: string[]): string {
  return createHash('sha256').update(lines.join('\n')).digest('hex');
}

async function readSignature(recordPath: string): Promise<string | null> {
  try {
    return JSON.parse(await readFile(recordPath, 'utf8')).sig;
  } catch {
    return null;
  }
}

async function sizeOf(path: string): Promise<number | null> {
  return stat(path).then(
    ({ size }) => size,
    () => null,
  );
}
