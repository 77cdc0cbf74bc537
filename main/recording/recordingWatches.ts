import { setTimeout as delay } from 'node:timers/promises';
import { platform } from '../../platform';
import { emitEvent } from '../core/ipc';
import { findMainWindow } from '../core/mainWindow';
import { type ActiveRecording, getActiveRecording } from './activeRecording';
import { recordedSec } from './recordingClock';

const CHECK_MS = 3000;
/** The window stops a recording on time; only when it doesn't, the main process does. */
const OVERDUE_SEC = 5;
const ANSWER_WITHIN_MS = 6000;

const STOP_BEFORE_QUIT_MS = 2500;

let timers: NodeJS.Timeout[] = [];
let endRecording: () => Promise<unknown> = async () => {};

/** Watches over the recording until `endWatches`: its window may hang. */
export function startWatches(recording: ActiveRecording, end: () => Promise<unknown>): void {
  endWatches();
  endRecording = end;
  if (recording.autoStopSec > 0) watchAutoStop(recording);
}

export function endWatches(): void {
  for (const timer of timers) clearTimeout(timer);
  timers = [];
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

function watchAutoStop(recording: ActiveRecording): void {
  const check = setInterval(() => {
    if (recordedSec(recording.clock) < recording.autoStopSec + OVERDUE_SEC) return;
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
