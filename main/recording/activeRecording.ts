import type { Crop } from '../../shared/contracts/recording';
import type { CaptureQuality, LanguageCode } from '../../shared/settings';
import { claimSession } from '../store/sessionUse';
import type { ResolvedSource } from './capture/captureSources';

/** What runs by itself once the recording has ended. */
export interface AfterStop {
  transcribe: boolean;
  summarize: boolean;
  extract: boolean;
}

export interface ActiveRecording {
  sessionId: string;
  path: string;
  /** The wall-clock time that counts as second 0. */
  clockStartMs: number;
  pausedTotalMs: number;
  /** Null unless the recording is paused. */
  pausedSinceMs: number | null;
  withMic: boolean;
  systemAudio: boolean;
  /** The system's sound includes Orbelo's own. */
  appAudio: boolean;
  frames: boolean;
  video: boolean;
  camera: boolean;
  /** The chosen screen or window; null is the first screen. */
  sourceId: string | null;
  /** What the pictures were taken from last; null before the first. */
  lastSource: ResolvedSource | null;
  cameraDeviceId: string | null;
  maxWidth: number | null;
  intervalSec: number;
  crop: Crop | null;
  quality: CaptureQuality;
  language: LanguageCode | null;
  /** Recorded seconds; 0 is never. */
  autoStopSec: number;
  afterStop: AfterStop | null;
  /** More of a session that had ended before. */
  continued: boolean;
}

let active: ActiveRecording | null = null;
let letGo = () => {};

/** The one recording that runs or is paused. */
export function getActiveRecording(): ActiveRecording | null {
  return active;
}

export function setActiveRecording(recording: ActiveRecording | null): void {
  letGo();
  letGo = recording ? claimSession(recording.sessionId, 'recording') : () => {};
  active = recording;
}

type Clock = Pick<ActiveRecording, 'clockStartMs' | 'pausedTotalMs' | 'pausedSinceMs'>;

/** The one clock of sound, pictures, video and auto-stop: pauses are cut out of it. */
export function recordedSec(clock: Clock, now = Date.now()): number {
  const runsUntil = clock.pausedSinceMs ?? now;
  return Math.max(0, runsUntil - clock.clockStartMs - clock.pausedTotalMs) / 1000;
}
