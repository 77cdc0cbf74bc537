import { openCameraStream } from '../../../platform/page/camera';
import { openCaptureStream } from '../../../platform/page/captureStream';
import { messageOf } from '../../../shared/messageOf';
import { readFrames } from './frameReader';
import { takePicture } from './pictures';
import { log, sendEvent } from './reports';
import type { CaptureRun, CaptureSource } from './types';

/** A narrower stream would make small text unreadable before the picture is scaled. */
const LEAST_WIDTH = 1280;
const FRAME_RATE = 30;

/** Opens the run's source and plays it; reports how that went. Without a stream the run goes on. */
export async function openStream(run: CaptureRun, isCurrent: () => boolean): Promise<void> {
  const { sessionId, intervalMs, video } = run.settings;
  const { name } = run.source;
  let stream: MediaStream;
  try {
    stream = await acquireStream(run.source, run.maxWidth);
  } catch (error) {
    if (!isCurrent()) return;
    sendEvent({ kind: 'error', sessionId, message: `capture stream failed: ${messageOf(error)}` });
    sendEvent({ kind: 'sourceLost', sessionId, sourceName: name });
    return;
  }
  if (!isCurrent()) {
    stopTracks(stream);
    return;
  }
  run.stream = stream;
  watchTrack(run, stream);
  run.stopReading = readFrames(stream.getVideoTracks()[0]!, async (frame) => {
    run.lastFrame = {
      width: frame.displayWidth,
      height: frame.displayHeight,
      atSec: frame.timestamp / 1e6,
    };
    await run.cropFrame?.(frame);
    await takePicture(run, frame);
  });
  console.log(
    `[capture] stream acquired for "${name}" (video=${video.enabled}, interval=${intervalMs}ms)`,
  );
  sendEvent({ kind: 'started', sessionId, sourceName: name });
}

export function releaseStream(run: CaptureRun): void {
  run.stopWatching?.();
  run.stopWatching = null;
  run.stopReading?.();
  run.stopReading = null;
  if (run.stream) stopTracks(run.stream);
  run.stream = null;
}

function acquireStream({ id, kind }: CaptureSource, maxWidth: number): Promise<MediaStream> {
  const width = Math.max(maxWidth, LEAST_WIDTH);
  if (kind === 'desktop') {
    return openCaptureStream(id, {
      maxWidth: Math.min(7680, width),
      maxHeight: 4320,
      maxFrameRate: FRAME_RATE,
    });
  }
  const constraints: MediaTrackConstraints & { resizeMode: string } = {
    ...(id !== '' && id !== 'default' && { deviceId: { exact: id } }),
    width: { ideal: Math.min(3840, width) },
    frameRate: { ideal: FRAME_RATE },
    resizeMode: 'none', // else the browser cuts off what doesn't fit
  };
  return openCameraStream(constraints);
}

/** A stream that we close ourselves is no lost source: its watch ends first. */
function watchTrack(run: CaptureRun, stream: MediaStream): void {
  const track = stream.getVideoTracks()[0];
  if (!track) return;
  const { name } = run.source;
  const watch = new AbortController();
  const on = (event: string, listener: () => void) =>
    track.addEventListener(event, listener, { signal: watch.signal });
  on('ended', () => {
    console.log(`[capture] track ended for "${name}"`);
    log(run, `track.ended source="${name}"`);
    sendEvent({ kind: 'sourceLost', sessionId: run.settings.sessionId, sourceName: name });
  });
  on('mute', () => log(run, `track.mute source="${name}"`));
  on('unmute', () => log(run, `track.unmute source="${name}"`));
  run.stopWatching = () => watch.abort();

  const { width = '?', height = '?', frameRate = '?' } = track.getSettings();
  log(
    run,
    `track.bind source="${name}" ${width}x${height}@${frameRate}fps readyState=${track.readyState}`,
  );
}

function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
