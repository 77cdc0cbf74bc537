import type { EventPayload } from '../../../shared/events';

export type CaptureCommand = EventPayload<'capture:command'>;
export type StartCommand = Extract<CaptureCommand, { kind: 'start' }>;
export type SetSourceCommand = Extract<CaptureCommand, { kind: 'setSource' }>;

export interface CaptureSource {
  /** A screen, a window, or a camera's device id ("default" or empty: the system's). */
  id: string;
  name: string;
  kind: 'desktop' | 'camera';
}

/** What a recording's pictures and video are taken from, from one `start` to the next `stop`. */
export interface CaptureRun {
  readonly settings: StartCommand;
  /** The recorded time at which the run began, and when that was by the window's own clock. */
  readonly recordedAtStartMs: number;
  readonly startedAtMs: number;
  source: CaptureSource;
  /** The part of the source to show; belongs to the source that the run began with. */
  crop: StartCommand['crop'];
  /** The widest picture that is sent; a source is asked for at least this width. */
  maxWidth: number;
  stream: MediaStream | null;
  stopReading: (() => void) | null;
  stopWatching: (() => void) | null;
  /** While a stream is being opened, the newest other source waits here. */
  opening: boolean;
  nextSource: SetSourceCommand | null;
  paused: boolean;
  /** The lowest picture number that is still free. */
  frameIndex: number;
  recorder: MediaRecorder | null;
  /** Takes each frame of the source while a part of it is recorded. */
  cropFrame: ((frame: VideoFrame) => Promise<void>) | null;
  seg: number;
  heartbeat: number | undefined;
  lastFrame: { width: number; height: number; atSec: number };
  counts: { drawn: number; skipped: number; chunks: number; chunkBytes: number };
  lastChunkMs: number;
}
