import { setTimeout as delay } from 'node:timers/promises';
import { platform } from '../../platform';
import { emitEvent } from '../core/ipc';
import { findMainWindow } from '../core/mainWindow';
import { type ActiveRecording, getActiveRecording, recordedSec } from './activeRecording';
import { restartCapture } from './capture/captureRun';

const TICK_MS = 1000;
/** Nothing is recorded while the computer sleeps. */
const SLEPT_MS = 5000;

const CHECK_MS = 3000;
/** The window stops a recording on time; only when it doesn't, the main process does. */
const OVERDUE_SEC = 5;
const ANSWER_WITHIN_MS = 6000;

const STOP_BEFORE_QUIT_MS = 2500;

let timers: NodeJS.Timeout[] = [];
/** When the computer was last known to be awake; endless while nobody watches. */
let awakeMs = Number.POSITIVE_INFINITY;
let endRecording: () => Promise<unknown> = async () => {};

/** Watches over the recording until `endWatches`: the computer's sleep, and a window that hangs. */
export function startWatches(recording: ActiveRecording, end: () => Promise<unknown>): void {
  endWatches();
  endRecording = end;
  watchSleep(recording);
  if (recording.autoStopSec > 0) watchAutoStop(recording);
}

export function endWatches(): void {
  for (const timer of timers) clearTimeout(timer);
  timers = [];
  awakeMs = Number.POSITIVE_INFINITY;
}

/**
 * The recorded seconds, right also in the moment between the end of a sleep and its notice. Whoever acts
 * on a jump of the clock would fill a night with silence, or end the recording.
 */
export function recordedSecAwake(recording: ActiveRecording): number {
  return recordedSec(recording, Math.min(Date.now(), awakeMs + TICK_MS));
}

/**
 * Quitting in the middle of a recording must not cost its last seconds, which the window has. What
 * doesn't end in time is repaired at the next start.
 */
platform.app.on('before-quit', async () => {
  const recording = getActiveRecording();
  if (!recording) return;
  if (findMainWindow()) {
    emitEvent('recording:controlRequest', { kind: 'stop' });
    const giveUpAt = Date.now() + STOP_BEFORE_QUIT_MS;
    while (getActiveRecording() === recording && Date.now() < giveUpAt) await delay(50);
  }
  if (getActiveRecording() === recording) await endRecording();
});

/** For a recording that ended without its window. */
export function askForPipeline({ sessionId, afterStop, language }: ActiveRecording): void {
  if (!afterStop?.transcribe) return;
  emitEvent('recording:afterStopPipeline', { sessionId, afterStop, language });
}

function watchSleep(recording: ActiveRecording): void {
  awakeMs = Date.now();
  const timer = setInterval(() => {
    const now = Date.now();
    const missing = now - awakeMs - TICK_MS;
    awakeMs = now;
    // Also when someone set the clock, in either direction.
    if (recording.pausedSinceMs !== null || Math.abs(missing) < SLEPT_MS) return;
    recording.clockStartMs += missing;
    restartCapture().catch((error) => console.error(`[recording] after sleep: ${error}`));
  }, TICK_MS);
  timers.push(timer);
}

function watchAutoStop(recording: ActiveRecording): void {
  const check = setInterval(() => {
    if (recordedSecAwake(recording) < recording.autoStopSec + OVERDUE_SEC) return;
    clearInterval(check);
    emitEvent('recording:controlRequest', { kind: 'stop' });
    timers.push(setTimeout(endItself, ANSWER_WITHIN_MS));
  }, CHECK_MS);
  timers.push(check);

  async function endItself(): Promise<void> {
    if (getActiveRecording() !== recording) return;
    try {
      await endRecording();
      askForPipeline(recording);
    } catch (error) {
      console.error(`[recording] auto-stop failed: ${error}`);
    }
  }
}
