import { startRecorder, stopRecorder } from './recorder';
import { log, startHeartbeat } from './reports';
import { openStream, releaseStream } from './stream';
import type { CaptureRun, SetSourceCommand, StartCommand } from './types';

let current: CaptureRun | null = null;

export function getRun(): CaptureRun | null {
  return current;
}

export async function startRun(command: StartCommand): Promise<void> {
  endRun();
  const run = newRun(command);
  current = run;
  log(
    run,
    `handleStart source="${run.source.name}" video=${command.video.enabled} ` +
      `interval=${command.intervalMs}ms maxWidth=${command.maxWidth}`,
  );
  await openSource(run);
  if (current !== run) return;
  startHeartbeat(run);
}

/** A switch that comes while a stream is being opened is done next; of several, the newest. */
export async function switchSource(run: CaptureRun, command: SetSourceCommand): Promise<void> {
  const { sourceId, sourceName, sourceKind, maxWidth } = command;
  if (run.opening) {
    run.nextSource = command;
    log(run, `setSource waits -> "${sourceName}"`);
    return;
  }
  if (sourceId === run.source.id && run.stream) {
    log(run, `setSource ignored (same source) -> "${sourceName}"`);
    return;
  }
  log(run, `setSource -> "${sourceName}" (from "${run.source.name}")`);
  run.paused = false;
  if (maxWidth) run.maxWidth = maxWidth;
  stopRecorder(run);
  releaseStream(run);
  run.source = { id: sourceId, name: sourceName, kind: sourceKind ?? run.source.kind };
  run.crop = null;
  if (run.settings.video.enabled) run.seg += 1;
  await openSource(run);
}

export function endRun(): void {
  const run = current;
  if (!run) return;
  // First, so that whatever still calls back sees that the run is over.
  current = null;
  const { drawn, skipped, chunks, chunkBytes } = run.counts;
  log(
    run,
    `teardown drawn=${drawn} skipped=${skipped} chunks=${chunks} kb=${Math.round(chunkBytes / 1024)}`,
  );
  window.clearInterval(run.heartbeat);
  stopRecorder(run);
  releaseStream(run);
}

async function openSource(run: CaptureRun): Promise<void> {
  run.opening = true;
  await openStream(run, () => current === run);
  run.opening = false;
  if (current !== run) return;
  const next = run.nextSource;
  run.nextSource = null;
  if (next && next.sourceId !== run.source.id) return switchSource(run, next);
  startRecorder(run);
}

function newRun(command: StartCommand): CaptureRun {
  return {
    settings: command,
    recordedAtStartMs: Math.max(0, Date.now() - command.sessionStartMs),
    startedAtMs: performance.now(),
    source: {
      id: command.sourceId,
      name: command.sourceName,
      kind: command.sourceKind ?? 'desktop',
    },
    crop: command.crop,
    maxWidth: command.maxWidth,
    stream: null,
    stopReading: null,
    stopWatching: null,
    opening: false,
    nextSource: null,
    paused: false,
    frameIndex: command.startIndex,
    recorder: null,
    cropFrame: null,
    seg: command.video.startSeg,
    heartbeat: undefined,
    lastFrame: { width: 0, height: 0, atSec: 0 },
    counts: { drawn: 0, skipped: 0, chunks: 0, chunkBytes: 0 },
    lastChunkMs: 0,
  };
}
