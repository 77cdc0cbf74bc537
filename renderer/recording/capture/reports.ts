import { invoke } from '../../data/bridge';
import type { CaptureRun } from './types';

type CaptureEvent = Parameters<typeof invoke<'capture:event'>>[1];

/** Nobody waits for the main process here, and nothing can be done about a failure. */
export function sendEvent(event: CaptureEvent): void {
  invoke('capture:event', event).catch(() => {});
}

/** A line for the session's `capture-debug.log`. */
export function log(run: CaptureRun, message: string): void {
  sendEvent({ kind: 'log', sessionId: run.settings.sessionId, message });
}

const HEARTBEAT_MS = 3000;

/** Writes down every 3 s how the capture is doing: what else would tell, a month later? */
export function startHeartbeat(run: CaptureRun): void {
  let before = { ...run.counts, frameSec: 0 };
  run.heartbeat = window.setInterval(() => {
    const now = { ...run.counts, frameSec: run.lastFrame.atSec };
    log(run, heartbeatLine(run, now, before));
    before = now;
  }, HEARTBEAT_MS);
}

type Beat = CaptureRun['counts'] & { frameSec: number };

function heartbeatLine(run: CaptureRun, now: Beat, before: Beat): string {
  const { width, height } = run.lastFrame;
  const track = run.stream?.getVideoTracks()[0];
  const sinceChunk = run.lastChunkMs ? Date.now() - run.lastChunkMs : -1;
  const counted = (key: keyof Beat) => `${now[key]}(+${now[key] - before[key]})`;
  return [
    `hb t=${((Date.now() - run.settings.sessionStartMs) / 1000).toFixed(1)}s`,
    `seg=${run.seg}`,
    `drawn=${counted('drawn')}`,
    `skipped=${counted('skipped')}`,
    `rec=${run.recorder?.state ?? 'none'}`,
    `chunks=${counted('chunks')}`,
    `kb=${Math.round(now.chunkBytes / 1024)}`,
    `sinceChunk=${sinceChunk}ms`,
    `track(rs=${track?.readyState ?? 'none'},muted=${track?.muted ?? '?'})`,
    `frame(${width}x${height},` +
      `at=${now.frameSec.toFixed(2)},+${(now.frameSec - before.frameSec).toFixed(2)})` +
      (run.paused ? ' [user-paused]' : ''),
  ].join(' ');
}
