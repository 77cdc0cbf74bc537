import { constants } from 'node:fs';
import { copyFile, mkdir, open, readdir, readFile, stat } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { VideoManifest, type VideoSegment } from '../../../shared/sessionFiles';
import { atomicWriteFile } from '../../core/files';
import { sessionDir } from '../../store/foundations';
import { noteWrite } from '../activeRecording';
import { openVideoHelper, type VideoHelper } from './videoHelper';

/** The recorder's last bytes come after it was told to stop: on a busy computer the first ones, too. */
const LAST_CHUNK_WITHIN_MS = 15_000;

/** Chunks of 3 s: some minutes in which the user can make room. */
const MOST_UNWRITTEN = 100;

interface VideoRecording {
  sessionId: string;
  manifest: VideoManifest;
  /** The one chain of writes: bytes land in the order in which they came. */
  writes: Promise<void>;
  /** Of the file written last: what a full disk has refused so far. */
  unwritten: { path: string; chunks: Uint8Array[] };
  highestSegment: number;
  /** Announced segments whose recorder hasn't sent its last chunk yet. */
  open: Set<number>;
  /** When a segment's recorder was told to stop, in recorded time. */
  stoppedSec: Map<VideoSegment['file'], number>;
  onClosed: () => void;
}

let recording: VideoRecording | null = null;

/** From now until `finishVideo` the session takes video; a pause doesn't end it. */
export async function startVideo(sessionId: string): Promise<void> {
  await mkdir(videoDir(sessionId), { recursive: true });
  const manifest = (await readStoredManifest(sessionId).catch(() => null)) ?? {
    schemaVersion: 1,
    mimeType: 'video/webm',
    segments: [],
  };
  recording = {
    sessionId,
    manifest,
    writes: Promise.resolve(),
    unwritten: { path: '', chunks: [] },
    highestSegment: -1,
    open: new Set(),
    stoppedSec: new Map(),
    onClosed: () => {},
  };
}

/** Never a number that was used before: two recordings in one file would spoil both. */
export async function nextVideoSegment(sessionId: string): Promise<number> {
  const files = await readdir(videoDir(sessionId)).catch(() => []);
  const manifest = await readStoredManifest(sessionId).catch(() => null);
  const listed = manifest?.segments.map(({ file }) => file) ?? [];
  const current = recordingOf(sessionId);
  const numbers = [...files, ...listed, ...(current?.manifest.segments ?? []).map((s) => s.file)]
    .map((file) => /^seg-(\d+)\./.exec(file)?.[1])
    .filter((digits) => digits !== undefined)
    .map(Number);
  return Math.max(-1, current?.highestSegment ?? -1, ...numbers) + 1;
}

/** Answers at once: the recorder must not wait for the disk. */
export function appendVideoChunk(
  sessionId: string,
  segment: number,
  bytes: ArrayBuffer,
  last = false,
): { ok: boolean } {
  const current = recordingOf(sessionId);
  if (!current) return { ok: false };
  current.highestSegment = Math.max(current.highestSegment, segment);
  if (bytes.byteLength > 0) {
    const path = join(videoDir(sessionId), segmentFile(segment));
    queueWrite(current, () => appendNext(current, path, new Uint8Array(bytes)));
  }
  if (last && current.open.delete(segment) && current.open.size === 0) current.onClosed();
  return { ok: true };
}

/** Lists a segment that a recorder is about to begin. */
export function noteVideoSegment(
  sessionId: string,
  segment: number,
  startSec: number,
  sourceName: string,
  sourceId: string,
  mimeType: string,
): void {
  const current = recordingOf(sessionId);
  if (!current) return;
  const { manifest } = current;
  manifest.mimeType = mimeType;
  current.highestSegment = Math.max(current.highestSegment, segment);
  const file = segmentFile(segment);
  if (!manifest.segments.some((listed) => listed.file === file)) {
    manifest.segments.push({ file, startSec, sourceName, sourceId });
    current.open.add(segment);
  }
  queueWrite(current, () => writeManifest(sessionId, manifest));
}

/** They are gone with their page: nobody waits for what they had still to send. */
export function forgetRecorders(): void {
  recording?.open.clear();
  recording?.onClosed();
}

/**
 * The newest segment's source is gone, or isn't recorded any more. Until then its last picture was there
 * to see, though the recorder waits in vain for the next.
 */
export function noteVideoStop(sessionId: string, recordedSec: number): void {
  const current = recordingOf(sessionId);
  const segment = current?.manifest.segments.at(-1);
  if (!segment || current?.stoppedSec.has(segment.file)) return;
  current?.stoppedSec.set(segment.file, recordedSec);
}

/**
 * Waits for the last bytes, then makes every segment one that a player can jump in. False when the session
 * took video, and none has come.
 */
export async function finishVideo(sessionId: string): Promise<boolean> {
  const current = recordingOf(sessionId);
  if (!current) return true;
  await allClosed(current);
  await current.writes;
  recording = null;
  const { segments } = await completeOnce(sessionId, current.manifest, current.stoppedSec);
  return segments.length > 0;
}

/** Null when there is no usable one. Segments that a crash left unfinished are completed first. */
export async function readVideoManifest(sessionId: string): Promise<VideoManifest | null> {
  const manifest = await readStoredManifest(sessionId);
  if (!manifest || recordingOf(sessionId) || !manifest.segments.some(isIncomplete)) return manifest;
  return completeOnce(sessionId, manifest);
}

/** Makes an imported file the session's video. */
export async function storeImportedVideo(
  sessionId: string,
  source: string,
  durationSec: number,
): Promise<void> {
  const extension = extname(source).toLowerCase();
  const file = `seg-000${extension}`;
  await mkdir(videoDir(sessionId), { recursive: true });
  // Where the file system can, the copy shares the disk space of the original.
  await copyFile(source, join(videoDir(sessionId), file), constants.COPYFILE_FICLONE);
  await writeManifest(sessionId, {
    schemaVersion: 1,
    mimeType: extension === '.mov' ? 'video/quicktime' : 'video/mp4',
    segments: [
      { file, startSec: 0, sourceName: basename(source), sourceId: 'imported', durationSec },
    ],
  });
}

const completing = new Map<string, Promise<VideoManifest>>();

function completeOnce(
  sessionId: string,
  manifest: VideoManifest,
  stoppedSec?: VideoRecording['stoppedSec'],
): Promise<VideoManifest> {
  const running = completing.get(sessionId);
  if (running) return running;
  const completion = complete(sessionId, manifest, stoppedSec).finally(() =>
    completing.delete(sessionId),
  );
  completing.set(sessionId, completion);
  return completion;
}

async function complete(
  sessionId: string,
  manifest: VideoManifest,
  stoppedSec: VideoRecording['stoppedSec'] = new Map(),
): Promise<VideoManifest> {
  const segments: VideoSegment[] = [];
  let helper: VideoHelper | null = null;
  for (const segment of manifest.segments) {
    const path = join(videoDir(sessionId), segment.file);
    if (!isIncomplete(segment)) segments.push(segment);
    // Without a file, or with an empty one, the recorder never came to write.
    else if ((await sizeOf(path)) > 0) {
      helper ??= openVideoHelper();
      const recordedSec = (stoppedSec.get(segment.file) ?? 0) - segment.startSec;
      const durationSec = await helper.makeSeekable(path, recordedSec).catch((error) => {
        console.error(`[video] ${sessionId}/${segment.file} could not be completed: ${error}`);
        return undefined;
      });
      segments.push({ ...segment, durationSec });
    }
  }
  helper?.close();
  const completed = { ...manifest, segments };
  await writeManifest(sessionId, completed);
  return completed;
}

async function sizeOf(path: string): Promise<number> {
  return (await stat(path).catch(() => null))?.size ?? 0;
}

/** Imported files (.mp4, .mov) are never rewritten. */
function isIncomplete({ file, durationSec }: VideoSegment): boolean {
  return durationSec === undefined && file.endsWith('.webm');
}

function allClosed(current: VideoRecording): Promise<void> {
  if (current.open.size === 0) return Promise.resolve();
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, LAST_CHUNK_WITHIN_MS);
    current.onClosed = () => {
      clearTimeout(timer);
      resolve();
    };
  });
}

function queueWrite(current: VideoRecording, write: () => Promise<void>): void {
  current.writes = current.writes.then(write).then(
    () => noteWrite('video', true),
    (error) => {
      console.error(`[video] write failed for ${current.sessionId}: ${error}`);
      noteWrite('video', false);
    },
  );
}

function recordingOf(sessionId: string): VideoRecording | null {
  return recording?.sessionId === sessionId ? recording : null;
}

/** With what had no room before: a player can't make much of a file with a gap. */
async function appendNext(current: VideoRecording, path: string, bytes: Uint8Array): Promise<void> {
  if (current.unwritten.path !== path) current.unwritten = { path, chunks: [] };
  const { chunks } = current.unwritten;
  if (chunks.length < MOST_UNWRITTEN) chunks.push(bytes);
  while (chunks[0]) {
    await appendWhole(path, chunks[0]);
    chunks.shift();
  }
}

/** A part of a chunk, as a full disk leaves it, would spoil what is written behind it. */
async function appendWhole(path: string, bytes: Uint8Array): Promise<void> {
  const file = await open(path, 'a');
  try {
    const { size } = await file.stat();
    try {
      await file.writeFile(bytes);
    } catch (error) {
      await file.truncate(size);
      throw error;
    }
  } finally {
    await file.close();
  }
}

async function writeManifest(sessionId: string, manifest: VideoManifest): Promise<void> {
  const checked = VideoManifest.parse(manifest);
  const path = join(videoDir(sessionId), 'manifest.json');
  await atomicWriteFile(path, JSON.stringify(checked, null, 2));
}

async function readStoredManifest(sessionId: string): Promise<VideoManifest | null> {
  let text: string;
  try {
    text = await readFile(join(videoDir(sessionId), 'manifest.json'), 'utf8');
  } catch {
    return null;
  }
  return VideoManifest.safeParse(JSON.parse(text)).data ?? null;
}

function segmentFile(segment: number): string {
  return `seg-${String(segment).padStart(3, '0')}.webm`;
}

function videoDir(sessionId: string): string {
  return join(sessionDir(sessionId), 'video');
}
