import { mkdir } from 'node:fs/promises';
import { messageOf } from '../../../shared/messageOf';
import { trackDir } from '../../store/sessionFolder';
import { captureLog } from '../../store/sessions';
import { noteWrite } from '../activeRecording';
import { CHUNK_SAMPLES, chunkPath, listChunks, writeChunkFile } from './chunks';
import { BYTES_PER_SEC, SAMPLE_RATE, wavHeader, wavSeconds } from './wav';

const CHUNK_BYTES = CHUNK_SAMPLES * 2;
/** The track may end this much before the recording without being filled up. */
const LAG_ALLOWED_SEC = 0.5;
/** Half an hour in which the user can make room. */
const MOST_UNWRITTEN = 360;

export interface SystemTrack {
  add(block: Buffer): Promise<void>;
  /** Writes what is left as a shorter chunk. */
  close(): Promise<void>;
}

/**
 * Cuts samples into the chunk files of `system/`. Where the system delivered nothing, because it
 * played nothing or its capture broke off, the track gets silence, so that it keeps pace with the
 * recording.
 */
export async function openSystemTrack(
  sessionId: string,
  recordedSec: () => number,
): Promise<SystemTrack> {
  await mkdir(trackDir(sessionId, 'system'), { recursive: true });
  const last = (await listChunks(sessionId, 'system')).at(-1);
  let nextIndex = last ? last.index + 1 : 0;
  let writtenBytes = last ? sampleBytes(last.startSec + wavSeconds(last.bytes)) : 0;
  let waiting = Buffer.alloc(0);
  let halfSample = Buffer.alloc(0);
  /** Chunks for which the disk had no room; they are tried again with each that follows. */
  const unwritten: { path: string; wav: Buffer }[] = [];

  async function writeChunk(bytes: number): Promise<void> {
    const chunk = waiting.subarray(0, bytes);
    waiting = waiting.subarray(bytes);
    writtenBytes += bytes;
    const path = chunkPath(sessionId, 'system', nextIndex++);
    unwritten.push({ path, wav: Buffer.concat([wavHeader(bytes), chunk]) });
    if (unwritten.length > MOST_UNWRITTEN) unwritten.shift();
    try {
      for (; unwritten[0]; unwritten.shift()) {
        await writeChunkFile(unwritten[0].path, unwritten[0].wav);
      }
      noteWrite('sound', true);
    } catch (error) {
      console.error(`[recording] system audio: ${messageOf(error)}`);
      captureLog(sessionId, `system audio: ${messageOf(error)}`);
      noteWrite('sound', false);
    }
  }

  async function append(samples: Buffer): Promise<void> {
    waiting = Buffer.concat([waiting, samples]);
    while (waiting.length >= CHUNK_BYTES) await writeChunk(CHUNK_BYTES);
  }

  async function fillUp(comingBytes: number): Promise<void> {
    const endSec = (writtenBytes + waiting.length + comingBytes) / BYTES_PER_SEC;
    const lagSec = recordedSec() - endSec;
    if (lagSec <= LAG_ALLOWED_SEC) return;
    for (let missing = sampleBytes(lagSec); missing > 0; missing -= CHUNK_BYTES) {
      await append(Buffer.alloc(Math.min(missing, CHUNK_BYTES)));
    }
  }

  return {
    async add(block) {
      const bytes = Buffer.concat([halfSample, block]);
      const whole = bytes.length - (bytes.length % 2);
      halfSample = bytes.subarray(whole);
      await fillUp(whole);
      await append(bytes.subarray(0, whole));
    },
    async close() {
      await fillUp(0);
      if (waiting.length > 0) await writeChunk(waiting.length);
    },
  };
}

function sampleBytes(sec: number): number {
  return 2 * Math.round(sec * SAMPLE_RATE);
}
