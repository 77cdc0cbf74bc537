import type { AfterStopSteps, RecordingStartOptions } from '../useRecordingControl';
import type { RecordingOptions } from './recordingOptions';

/** A recording as the user is about to start it. */
export interface PendingStart {
  mode: 'voice' | 'screen' | 'camera';
  withMic: boolean;
  withSystemAudio: boolean;
  withScreenshots: boolean;
  /** Absent: nothing was said about it, and nothing is remembered for the next time. */
  withVideo?: boolean;
  withCamera: boolean;
  /** Empty: the primary screen. */
  sourceId: string;
  /** Empty: the default camera. */
  cameraId: string;
  language: RecordingOptions['language'];
  /** A window has to be chosen first. */
  requireSource?: boolean;
  meeting?: boolean;
}

export type PresetKind =
  'video-window' | 'video-fullscreen' | 'camera' | 'window' | 'fullscreen' | 'meeting' | 'voice';

const PRESETS: Record<PresetKind, Pick<PendingStart, 'mode'> & Partial<PendingStart>> = {
  voice: { mode: 'voice' },
  fullscreen: { mode: 'screen', withScreenshots: true },
  window: { mode: 'screen', withScreenshots: true, requireSource: true },
  'video-fullscreen': { mode: 'screen', withVideo: true },
  'video-window': { mode: 'screen', withVideo: true, requireSource: true },
  camera: { mode: 'camera', withCamera: true },
  meeting: { mode: 'screen', withScreenshots: true, requireSource: true, meeting: true },
};

export function startOfPreset(
  kind: PresetKind,
  language: PendingStart['language'],
  chosen: Partial<Pick<PendingStart, 'sourceId' | 'cameraId'>> = {},
): PendingStart {
  return {
    withMic: true,
    withSystemAudio: true,
    withScreenshots: false,
    withCamera: false,
    sourceId: '',
    cameraId: '',
    language,
    ...PRESETS[kind],
    ...chosen,
  };
}

/** As the form says it. Video is a choice about the recorded screen, so it needs one. */
export function startOfForm(
  options: RecordingOptions,
  { sourceId, cameraId }: Pick<PendingStart, 'sourceId' | 'cameraId'>,
): PendingStart {
  const { withMic, withSystemAudio, withScreenshots, withVideo, withCamera, language } = options;
  return {
    mode: withCamera ? 'camera' : withScreenshots ? 'screen' : 'voice',
    withMic,
    withSystemAudio,
    withScreenshots,
    withVideo: withVideo && withScreenshots,
    withCamera,
    sourceId,
    cameraId,
    language,
  };
}

export function isSourceMissing({ mode, requireSource, sourceId }: PendingStart): boolean {
  return mode === 'screen' && requireSource === true && !sourceId;
}

/** Video alone doesn't count: a recording is read by its sound or its pictures. */
export function capturesNothing(
  start: Pick<PendingStart, 'withMic' | 'withSystemAudio' | 'withScreenshots' | 'withCamera'>,
): boolean {
  return !(start.withMic || start.withSystemAudio || start.withScreenshots || start.withCamera);
}

/** What is asked of the recording: the start's own choices, and the form's for everything else. */
export function startRequest(
  start: PendingStart,
  options: RecordingOptions,
  title: string,
): RecordingStartOptions {
  const { withMic, withSystemAudio, withCamera, withVideo, meeting, language } = start;
  const withScreenshots = start.withScreenshots && !withCamera;
  const ofScreen = withScreenshots || withVideo === true;
  return {
    title,
    language,
    meeting,
    withMic,
    withSystemAudio,
    withScreenshots,
    withVideo: withCamera || withVideo,
    withCamera,
    cameraDeviceId: withCamera ? start.cameraId : undefined,
    screenshotSourceId: ofScreen ? start.sourceId : undefined,
    screenshotMaxWidth: ofScreen ? options.screenshotMaxWidth : undefined,
    captureQuality: ofScreen ? options.captureQuality : undefined,
    screenshotIntervalSec: withScreenshots ? options.screenshotIntervalSec : undefined,
    afterStop: afterStopSteps(options, withMic || withSystemAudio),
    autoStopSec: options.autoStop ? options.autoStopSec : undefined,
  };
}

/** Without a transcript there is nothing to read. */
export function afterStopSteps(
  {
    autoTranscribe,
    autoSummarize,
    autoExtract,
  }: Pick<RecordingOptions, 'autoTranscribe' | 'autoSummarize' | 'autoExtract'>,
  hasAudio = true,
): AfterStopSteps {
  const transcribe = autoTranscribe && hasAudio;
  return {
    transcribe,
    summarize: transcribe && autoSummarize,
    extract: transcribe && autoExtract,
  };
}
