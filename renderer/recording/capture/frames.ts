import { invoke } from '../../bridge';
import type { CaptureRun, StartCommand } from './types';

/** Timers may fire a little before their time. */
const EARLY_MS = 20;

/**
 * A picture's number is its place in recorded time, counted in intervals: one that can't be taken
 * leaves a gap, and a late timer skips ahead, so that no later picture slides against the sound.
 */
export function startFrames(run: CaptureRun): void {
  const { intervalMs } = run.settings;
  const tick = () => {
    const untilNextMs = intervalMs - (recordedMs(run) % intervalMs);
    run.frameTimer = window.setTimeout(
      tick,
      untilNextMs + (untilNextMs < EARLY_MS ? intervalMs : 0),
    );
    captureFrame(run);
  };
  // The first picture doesn't wait for the clock, only for the source.
  run.player.addEventListener('loadeddata', () => captureFrame(run));
  tick();
}

/** Recorded milliseconds, pauses excluded, undisturbed by someone setting the computer's clock. */
export function recordedMs(run: CaptureRun): number {
  return run.recordedAtStartMs + performance.now() - run.startedAtMs;
}

function captureFrame(run: CaptureRun): void {
  const index = Math.floor((recordedMs(run) + EARLY_MS) / run.settings.intervalMs);
  if (run.paused || index < run.frameIndex) return;
  const { videoWidth, videoHeight, readyState } = run.player;
  const hasPicture = readyState >= HTMLMediaElement.HAVE_CURRENT_DATA && videoWidth && videoHeight;
  // The player still shows the last of a source that has ended or is being replaced.
  const isLive = run.stream?.getVideoTracks()[0]?.readyState === 'live';
  if (!hasPicture || !isLive) {
    run.counts.skipped += 1;
    return;
  }
  run.counts.drawn += 1;
  run.frameIndex = index + 1;
  const from = sourceRectangle(run.crop, videoWidth, videoHeight);
  if (from.width < 1 || from.height < 1) return;

  const scale = Math.min(1, run.maxWidth / from.width);
  const width = Math.max(1, Math.round(from.width * scale));
  const height = Math.max(1, Math.round(from.height * scale));
  const { canvas } = run;
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  canvas
    .getContext('2d')!
    .drawImage(run.player, from.x, from.y, from.width, from.height, 0, 0, width, height);
  const quality = Math.min(1, Math.max(0.01, run.settings.jpegQuality / 100));
  void sendFrame(run.settings.sessionId, index, canvas, quality);
}

async function sendFrame(
  sessionId: string,
  index: number,
  canvas: OffscreenCanvas,
  quality: number,
): Promise<void> {
  try {
    const picture = await canvas.convertToBlob({ type: 'image/jpeg', quality });
    await invoke('capture:frame', { sessionId, index, jpeg: await picture.arrayBuffer() });
  } catch {
    // The picture is missing; the next one comes by itself.
  }
}

/** Fractions of a pixel are fine: the canvas blends them. */
export function sourceRectangle(crop: StartCommand['crop'], width: number, height: number) {
  if (!crop) return { x: 0, y: 0, width, height };
  return {
    x: crop.x * width,
    y: crop.y * height,
    width: crop.width * width,
    height: crop.height * height,
  };
}
