import type { CaptureQuality, LanguageCode, Settings } from '../../../shared/settings';

/** What the next recording is to hold, and what becomes of it. */
export interface RecordingOptions {
  withMic: boolean;
  withSystemAudio: boolean;
  /** Never together with the camera. */
  withScreenshots: boolean;
  withVideo: boolean;
  withCamera: boolean;
  language: LanguageCode;
  screenshotMaxWidth: number;
  screenshotIntervalSec: number;
  captureQuality: CaptureQuality;
  autoTranscribe: boolean;
  autoSummarize: boolean;
  autoExtract: boolean;
  autoStop: boolean;
  autoStopSec: number;
}

export type ChangeOptions = (patch: Partial<RecordingOptions>) => void;

/** As the last time, but for the auto-stop: it is always off, and only its time is offered again. */
export function firstOptions(settings: Settings): RecordingOptions {
  const pipeline = settings.recordingAutoPipeline;
  return {
    withMic: true,
    withSystemAudio: true,
    withScreenshots: true,
    withVideo: settings.lastRecordVideo ?? false,
    withCamera: false,
    language: settings.lastRecordLanguage ?? settings.languages[0] ?? 'auto',
    screenshotMaxWidth: settings.lastScreenshotMaxWidth ?? 1600,
    screenshotIntervalSec: settings.lastScreenshotIntervalSec ?? 1,
    captureQuality: settings.captureQuality ?? 'detailed',
    autoTranscribe: pipeline?.transcribe ?? true,
    autoSummarize: pipeline?.summarize ?? true,
    autoExtract: pipeline?.extract ?? true,
    autoStop: false,
    autoStopSec: settings.lastAutoStopSec ?? (settings.lastAutoStopMinutes ?? 60) * 60,
  };
}

export const INTERVAL_PRESETS = [0.25, 0.5, 1, 2, 5, 10];

/** The next longer or shorter one; null at the end, and for a shorter one than a time of one's own. */
export function stepInterval(value: number, by: 1 | -1): number | null {
  const at = INTERVAL_PRESETS.indexOf(value);
  if (at === -1) return by === 1 ? 2 : null;
  return INTERVAL_PRESETS[at + by] ?? null;
}

const MAX_SEC = 86_400;

/** The time after an edit of its minutes or its seconds. */
export function editedAutoStop(
  currentSec: number,
  field: 'minutes' | 'seconds',
  text: string,
): number {
  const typed = Math.round(Number(text));
  const within = (most: number) =>
    Number.isFinite(typed) ? Math.min(most, Math.max(0, typed)) : 0;
  const seconds = currentSec % 60;
  const sec = field === 'minutes' ? within(1440) * 60 + seconds : currentSec - seconds + within(59);
  return Math.min(MAX_SEC, Math.max(1, sec));
}
