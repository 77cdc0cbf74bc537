/**
 * Recorded time: the one clock of sound, pictures, video and auto-stop. Pauses are cut out of it, and so is
 * the time in which the computer slept.
 */
export interface RecordingClock {
  /** Up to the last moment at which it stood still. */
  recordedMs: number;
  /** Of all pauses that are over. */
  pausedMs: number;
  /** By a clock that stands still when the computer sleeps, and that nobody sets; null while this one rests. */
  runsSinceMs: number | null;
  /** By the time of day; null unless the recording is paused. */
  pausedSinceMs: number | null;
}

/** Rests until it is run. A recording that is continued has a past. */
export function restingClock({ recordedSec = 0, pausedSec = 0 } = {}): RecordingClock {
  return {
    recordedMs: recordedSec * 1000,
    pausedMs: pausedSec * 1000,
    runsSinceMs: null,
    pausedSinceMs: null,
  };
}

/** Begins, or ends a pause. */
export function runClock(clock: RecordingClock): void {
  if (clock.runsSinceMs !== null) return;
  if (clock.pausedSinceMs !== null) clock.pausedMs += Date.now() - clock.pausedSinceMs;
  clock.pausedSinceMs = null;
  clock.runsSinceMs = performance.now();
}

export function pauseClock(clock: RecordingClock): void {
  clock.recordedMs = recordedMs(clock);
  clock.runsSinceMs = null;
  clock.pausedSinceMs = Date.now();
}

export function recordedSec(clock: RecordingClock): number {
  return recordedMs(clock) / 1000;
}

/** Since the start with the pauses before, as a session's record counts when it was paused and resumed. */
export function secInRecord(clock: RecordingClock): number {
  return (recordedMs(clock) + clock.pausedMs) / 1000;
}

function recordedMs({ recordedMs, runsSinceMs }: RecordingClock): number {
  return recordedMs + (runsSinceMs === null ? 0 : performance.now() - runsSinceMs);
}
