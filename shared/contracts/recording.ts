import { z } from 'zod';
import { events } from '../events';
import { CaptureBounds } from '../records';
import { Id, Space } from '../session';
import { CaptureQuality, LanguageCode } from '../settings';
import { Bytes, Count, Done, Empty, Fraction, OfSession } from './common';

/** The part of a screen or window to record. */
export const Crop = z.object({ x: Fraction, y: Fraction, width: Fraction, height: Fraction });
export type Crop = z.infer<typeof Crop>;

/** What happens to a recording once it has stopped. */
const AfterStop = z.object({
  transcribe: z.boolean(),
  summarize: z.boolean(),
  extract: z.boolean(),
});

const RecordingOptions = z.object({
  title: z.string().min(1).max(512),
  withMic: z.boolean().optional(),
  withSystemAudio: z.boolean().optional(),
  // Orbelo's own sound is part of the system's sound.
  captureAppAudio: z.boolean().optional(),
  withScreenshots: z.boolean().optional(),
  withVideo: z.boolean().optional(),
  // The camera takes the place of the screen or window.
  withCamera: z.boolean().optional(),
  cameraDeviceId: z.string().max(256).optional(),
  space: Space.optional(),
  language: LanguageCode.optional(),
  screenshotSourceId: z.string().optional(),
  screenshotMaxWidth: z.int().min(1).max(7680).optional(),
  screenshotIntervalSec: z.number().positive().max(60).optional(),
  captureQuality: CaptureQuality.optional(),
  screenshotCrop: Crop.optional(),
  // Of recorded time: pauses don't count.
  autoStopSec: z.int().min(1).max(86_400).optional(),
  afterStop: AfterStop.optional(),
});

const StartedRecording = z.object({
  id: z.string(),
  path: z.string(),
  systemAudio: z.boolean(),
  screenshots: z.boolean(),
  camera: z.boolean(),
});

const CaptureSource = z.object({
  id: z.string(),
  name: z.string(),
  kind: z.enum(['screen', 'window']),
  thumbnailDataUrl: z.string(),
});
export type CaptureSource = z.infer<typeof CaptureSource>;

const SegmentNumber = z.int().min(0).max(99_999);

/** What the capture window reports of itself. */
const CaptureEvent = z.discriminatedUnion('kind', [
  OfSession.extend({ kind: z.literal('started'), sourceName: z.string() }),
  OfSession.extend({
    kind: z.literal('sourceLost'),
    sourceName: z.string().nullable(),
    message: z.string().optional(),
  }),
  OfSession.extend({ kind: z.literal('error'), message: z.string() }),
  OfSession.extend({ kind: z.literal('log'), message: z.string().max(2048) }),
  OfSession.extend({
    kind: z.literal('videoSegment'),
    seg: SegmentNumber,
    startSec: z.number().nonnegative(),
    sourceName: z.string(),
    sourceId: z.string(),
    mimeType: z.string(),
  }),
]);

const Frame = z.object({ sessionId: Id, index: z.int().min(0).max(9_999_999), jpeg: Bytes });

const PointInScreenshot = z.object({
  sessionId: Id,
  // Relative to the session's folder.
  screenshotPath: z.string().min(1).max(256),
  x: Fraction,
  y: Fraction,
});

const PointInImage = z.object({
  jpegBase64: z.string().min(1).max(16_000_000),
  x: Fraction,
  y: Fraction,
});

const NameFound = z.object({ name: z.string().nullable() });

const BoxFound = z.object({
  box: z.object({ x: Fraction, y: Fraction, w: Fraction, h: Fraction }).nullable(),
});

const Ok = z.object({ ok: z.boolean() });

export const recording = {
  'recording:startSession': { input: RecordingOptions, output: StartedRecording },
  'recording:activeSession': {
    input: Empty,
    output: z.object({ sessionId: z.string().nullable() }),
  },
  'recording:listSources': {
    input: Empty,
    output: z.object({ sources: z.array(CaptureSource) }),
  },
  /** Not every computer lets its own sound be recorded. */
  'recording:systemAudioSupported': { input: Empty, output: z.object({ supported: z.boolean() }) },
  'recording:switchSource': {
    // null: the primary screen
    input: z.object({ sourceId: z.string().nullable() }),
    output: z.object({
      ok: z.boolean(),
      sourceId: z.string().nullable(),
      reason: z.string().optional(),
    }),
  },
  'recording:cancelCaptureFallback': {
    input: Empty,
    output: z.object({ ok: z.boolean(), reason: z.string().optional() }),
  },
  'recording:pause': { input: OfSession, output: z.object({ status: z.literal('paused') }) },
  'recording:resume': { input: OfSession, output: z.object({ status: z.literal('recording') }) },
  'recording:appendMicChunk': {
    input: z.object({ sessionId: Id, index: z.int().min(0).max(999_999), wav: Bytes }),
    output: z.object({ path: z.string(), bytes: z.int() }),
  },
  'recording:endSession': {
    input: OfSession,
    // Video was to be recorded, and none has come.
    output: z.object({ path: z.string(), videoMissing: z.boolean().optional() }),
  },
  'recording:continueSession': {
    input: z.object({
      sessionId: Id,
      // Empty: the primary screen.
      screenshotSourceId: z.string().optional(),
      cameraDeviceId: z.string().optional(),
    }),
    output: StartedRecording.extend({ micNextIndex: Count, withMic: z.boolean() }),
  },
  'recording:control': { input: events['recording:controlRequest'], output: Done },
  'recording:ownWindowSource': { input: Empty, output: z.object({ sourceId: z.string() }) },

  'capture:ready': { input: Empty, output: Ok },
  'capture:frame': {
    input: Frame,
    output: z.object({ decision: z.enum(['keep', 'drop', 'ignored']) }),
  },
  'capture:videoChunk': {
    input: z.object({
      sessionId: Id,
      seg: SegmentNumber,
      seq: Count,
      bytes: Bytes,
      last: z.boolean().optional(),
    }),
    output: Ok,
  },
  'capture:event': { input: CaptureEvent, output: Ok },
  'import:videoFrame': { input: Frame, output: Ok },
  'import:videoFramesDone': { input: OfSession, output: Ok },

  'screenshots:reduce': {
    input: z.object({
      sessionId: Id,
      preset: CaptureQuality.exclude(['raw']).optional(),
      minIntervalSec: z.number().min(0).max(60).optional(),
    }),
    output: z.object({
      before: z.number().nonnegative(),
      kept: z.number().nonnegative(),
      dropped: z.number().nonnegative(),
      bytesReclaimed: z.number().nonnegative(),
    }),
  },

  'hud:show': { input: Empty, output: Done },
  'hud:hide': { input: Empty, output: Done },
  'hud:publishState': { input: events['recording:hudState'], output: Done },
  'recordingBorder:show': { input: CaptureBounds, output: Done },
  'recordingBorder:hide': { input: Empty, output: Done },
  'quickRecord:openOverlay': { input: Empty, output: Empty },
  'quickRecord:cancel': { input: Empty, output: Empty },
  'quickRecord:regionSelected': {
    input: z.object({ sourceId: z.string().min(1).max(256), crop: Crop.optional() }),
    output: Empty,
  },

  'ocr:nameAtPoint': { input: PointInScreenshot, output: NameFound },
  'ocr:nameAtImage': { input: PointInImage, output: NameFound },
  'humans:boxAtPoint': { input: PointInScreenshot, output: BoxFound },
  'humans:boxAtImage': { input: PointInImage, output: BoxFound },
};
