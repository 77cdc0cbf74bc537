import { openFrameTrack } from '../../../platform/page/frameTrack';
import { messageOf } from '../../../shared/messageOf';
import { invoke } from '../../data/bridge';
import { recordedMs } from './pictures';
import { type Pixels, pixelsOf } from './pixels';
import { isPlayerInFull } from './playerBorder';
import { log, sendEvent } from './reports';
import type { CaptureRun } from './types';

const VIDEO_TYPES = [
  'video/webm;codecs=vp9',
  'video/webm;codecs=vp8',
  'video/webm;codecs=h264',
  'video/webm',
];

/** A player can only jump to a key frame. */
const KEY_FRAME_EVERY_MS = 5000;

/** Records the run's source into a segment of its own, when the run has video and a stream. */
export function startRecorder(run: CaptureRun): void {
  const { sessionId, video } = run.settings;
  if (!video.enabled || !run.stream) return;
  const mimeType = pickVideoMime();
  let recorder: MediaRecorder;
  try {
    // A track of its own, which outlives the source for as long as the encoder needs.
    const stream = run.crop ? cropStream(run, run.crop) : run.stream.clone();
    // Not in the DOM types yet.
    const keyFrames = { videoKeyFrameIntervalDuration: KEY_FRAME_EVERY_MS };
    recorder = new MediaRecorder(stream, { mimeType, ...keyFrames });
  } catch (error) {
    sendEvent({ kind: 'error', sessionId, message: `media recorder failed: ${messageOf(error)}` });
    return;
  }
  run.recorder = recorder;
  // A stopped recorder still delivers, when the run may be at another segment already.
  const { seg } = run;
  const send = chunkSender(sessionId, seg);
  recorder.addEventListener('dataavailable', ({ data }) => {
    if (data.size === 0) return;
    deliveredMs.set(recorder, performance.now());
    run.counts.chunks += 1;
    run.counts.chunkBytes += data.size;
    run.lastChunkMs = Date.now();
    send(data);
  });
  recorder.addEventListener('error', (event) => {
    const { name = '', message = event.type } = (event as ErrorEvent).error ?? {};
    log(run, `recorder.onerror seg=${seg} ${name} ${message}`);
  });
  recorder.addEventListener('stop', () => {
    send(new Blob(), true);
    log(run, `recorder.onstop seg=${seg} chunks=${run.counts.chunks}`);
  });
  console.log(
    `[capture] video recording started: seg ${seg}, ${mimeType}, ${video.timesliceMs}ms slices`,
  );
  log(run, `recorder.start seg=${seg} mime=${mimeType} timeslice=${video.timesliceMs}ms`);
  sendEvent({
    kind: 'videoSegment',
    sessionId,
    seg,
    startSec: recordedMs(run) / 1000,
    sourceName: run.source.name,
    sourceId: run.source.id,
    mimeType,
  });
  recorder.start(video.timesliceMs);
}

export function stopRecorder(run: CaptureRun): void {
  if (run.recorder) void finish(run.recorder);
  run.recorder = null;
  run.cropFrame = null;
}

/** When each recorder last delivered something. */
const deliveredMs = new WeakMap<MediaRecorder, number>();
const DRAIN_STEP_MS = 100;
/** Longer than a slow encoder takes for one picture. */
const QUIET_MS = 600;
const FIRST_DATA_WITHIN_MS = 10_000;

/**
 * The encoder is always a few pictures behind, and all of them when it has only begun. A recorder
 * that is stopped loses those; one that is paused still delivers them, one by one on a busy computer.
 */
async function finish(recorder: MediaRecorder): Promise<void> {
  const isOver = () => recorder.state === 'inactive';
  if (recorder.state === 'recording') recorder.pause();
  const pausedMs = performance.now();
  const isDrained = () => {
    const lastMs = deliveredMs.get(recorder);
    const patienceMs = lastMs === undefined ? FIRST_DATA_WITHIN_MS : QUIET_MS;
    return performance.now() - Math.max(pausedMs, lastMs ?? 0) >= patienceMs;
  };
  while (!isOver() && !isDrained()) {
    await new Promise((resolve) => setTimeout(resolve, DRAIN_STEP_MS));
    if (!isOver()) recorder.requestData();
  }
  if (!isOver()) recorder.stop();
  for (const track of recorder.stream.getTracks()) track.stop();
}

export function pauseRecorder(run: CaptureRun): void {
  run.paused = true;
  if (run.recorder?.state === 'recording') run.recorder.pause();
}

export function resumeRecorder(run: CaptureRun): void {
  run.paused = false;
  if (run.recorder?.state === 'paused') run.recorder.resume();
}

export function pickVideoMime(): string {
  return VIDEO_TYPES.find((type) => MediaRecorder.isTypeSupported(type)) ?? 'video/webm';
}

/** The main process appends in the order of arrival, so a chunk leaves only after the one before. */
function chunkSender(sessionId: string, seg: number): (data: Blob, last?: boolean) => void {
  let seq = 0;
  let sent = Promise.resolve();
  return (data, last) => {
    sent = sent
      .then(async () => {
        const bytes = await data.arrayBuffer();
        await invoke('capture:videoChunk', {
          sessionId,
          seg,
          seq: seq++,
          bytes,
          ...(last && { last }),
        });
      })
      .catch(() => {});
  };
}

/** A stream of the cropped part only. While a lecture's player can't be seen in full, its last picture stays. */
function cropStream(run: CaptureRun, crop: NonNullable<CaptureRun['crop']>): MediaStream {
  const { track, send } = openFrameTrack();
  // A part of a window is always such a player; of a screen, it is what the user has chosen.
  const isPlayer = run.source.id.startsWith('window:');
  let shown: Pixels | null = null;
  run.cropFrame = async (frame) => {
    if (!isPlayer || (await isPlayerInFull(frame, crop))) shown = await pixelsOf(frame, crop);
    if (!shown) return;
    const { data, width, height } = shown;
    const size = { codedWidth: width, codedHeight: height };
    send(new VideoFrame(data, { format: 'RGBX', timestamp: frame.timestamp, ...size }));
  };
  return new MediaStream([track]);
}
