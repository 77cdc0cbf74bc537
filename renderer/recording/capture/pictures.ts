import { invoke } from '../../bridge';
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
    const canvas = scaledDown(pixels, run.maxWidth);
    const quality = Math.min(1, Math.max(0.01, jpegQuality / 100));
    const picture = await canvas.convertToBlob({ type: 'image/jpeg', quality });
    await invoke('capture:frame', { sessionId, index, jpeg: await picture.arrayBuffer() });
  } catch {
    // The picture is missing; the next one comes by itself.
  }
}

const whole = new OffscreenCanvas(1, 1);
const small = new OffscreenCanvas(1, 1);

/** Pictures are made smaller, never larger. */
function scaledDown({ data, width, height }: Pixels, maxWidth: number): OffscreenCanvas {
  contextOf(whole, width, height).putImageData(new ImageData(data, width, height), 0, 0);
  if (width <= maxWidth) return whole;
  const smallHeight = Math.max(1, Math.round((height * maxWidth) / width));
  contextOf(small, maxWidth, smallHeight).drawImage(whole, 0, 0, maxWidth, smallHeight);
  return small;
}

function contextOf(canvas: OffscreenCanvas, width: number, height: number) {
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d', { alpha: false, willReadFrequently: true })!;
  context.imageSmoothingQuality = 'high';
  return context;
}
