import { invoke } from '../../data/bridge';
import type { PictureRequest } from './pictureWorker';
import PictureWorker from './pictureWorker?worker&inline';
import { type Pixels, pixelsOf } from './pixels';
import type { CaptureRun } from './types';

/**
 * Sends a frame of the source as a picture when the next one is due. A picture's number is its place
 * in recorded time, counted in intervals: a second without a frame leaves a gap, so that no later
 * picture slides against the sound.
 */
export async function takePicture(run: CaptureRun, frame: VideoFrame): Promise<void> {
  const { intervalMs, frames } = run.settings;
  const index = Math.floor(recordedMs(run) / intervalMs);
  if (frames?.enabled === false || run.paused || index < run.frameIndex) return;
  run.counts.drawn += 1;
  run.counts.skipped += index - run.frameIndex;
  run.frameIndex = index + 1;
  const pixels = await pixelsOf(frame, run.crop);
  void sendPicture(run, index, pixels);
}

/** Recorded milliseconds, pauses excluded, undisturbed by someone setting the computer's clock. */
export function recordedMs(run: CaptureRun): number {
  return run.recordedAtStartMs + performance.now() - run.startedAtMs;
}

async function sendPicture(run: CaptureRun, index: number, pixels: Pixels): Promise<void> {
  const { sessionId, jpegQuality } = run.settings;
  try {
    const jpeg = await encode(pixels, run.maxWidth, jpegQuality);
    await invoke('capture:frame', { sessionId, index, jpeg });
  } catch {
    // The picture is missing; the next one comes by itself.
  }
}

let worker: Worker | null = null;

/**
 * A JPEG picture of a quality from 1 to 100. It is made on a thread of its own: a hidden page lets every picture wait for a second before it is encoded, and
 * the last one before a stop would come too late.
 */
export function encode(pixels: Pixels, maxWidth: number, quality: number): Promise<ArrayBuffer> {
  worker ??= new PictureWorker();
  const { port1, port2: reply } = new MessageChannel();
  const request: PictureRequest = {
    pixels,
    maxWidth,
    quality: Math.min(1, Math.max(0.01, quality / 100)),
    reply,
  };
  worker.postMessage(request, [reply, pixels.data.buffer]);
  return new Promise((resolve) => {
    port1.onmessage = ({ data }) => {
      port1.close();
      resolve(data);
    };
  });
}
