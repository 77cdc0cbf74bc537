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
  /** Plays the stream so that pictures can be drawn from it. */
  readonly player: HTMLVideoElement;
  readonly canvas: OffscreenCanvas;
  stream: MediaStream | null;
  stopWatching: (() => void) | null;
  /** While a stream is being opened, the newest other source waits here. */
  opening: boolean;
  nextSource: SetSourceCommand | null;
  paused: boolean;
  /** The lowest picture number that is still free. */
  frameIndex: number;
  frameTimer: number | undefined;
  recorder: MediaRecorder | null;
  stopCrop: (() => void) | null;
  seg: number;
  heartbeat: number | undefined;
  counts: { drawn: number; skipped: number; chunks: number; chunkBytes: number };
  lastChunkMs: number;
}
