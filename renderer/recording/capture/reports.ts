import { invoke } from '../../bridge';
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
  let before = { ...run.counts, playedSec: 0 };
  run.heartbeat = window.setInterval(() => {
    const now = { ...run.counts, playedSec: run.player.currentTime };
    log(run, heartbeatLine(run, now, before));
    before = now;
  }, HEARTBEAT_MS);
}

type Beat = CaptureRun['counts'] & { playedSec: number };

function heartbeatLine(run: CaptureRun, now: Beat, before: Beat): string {
  const { player } = run;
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
    `videoEl(rs=${player.readyState},${player.videoWidth}x${player.videoHeight},` +
      `ct=${now.playedSec.toFixed(2)},dct=${(now.playedSec - before.playedSec).toFixed(2)},` +
      `paused=${player.paused})${run.paused ? ' [user-paused]' : ''}`,
  ].join(' ');
}
