import type { Crop } from '../../shared/contracts/recording';
import type { CaptureQuality, LanguageCode } from '../../shared/settings';
import { emitEvent } from '../core/ipc';
import { claimSession } from '../store/sessionUse';
import type { ResolvedSource } from './capture/captureSources';
import type { RecordingClock } from './recordingClock';

/** What runs by itself once the recording has ended. */
export interface AfterStop {
  transcribe: boolean;
  summarize: boolean;
  extract: boolean;
}

export interface ActiveRecording {
  sessionId: string;
  path: string;
  clock: RecordingClock;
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

const unwritten = new Set<'sound' | 'video'>();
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
  // What was told of the last one says nothing about the next.
  for (const part of unwritten) noteWrite(part, true);
}

/** Tells the windows when parts of the recording can't be written, as on a full disk, and when all can again. */
export function noteWrite(part: 'sound' | 'video', isWritten: boolean): void {
  const before = unwritten.size > 0;
  if (isWritten) unwritten.delete(part);
  else unwritten.add(part);
  const active = unwritten.size > 0;
  if (active !== before) emitEvent('recording:unwritten', { active });
}
