import { z } from 'zod';
import { GamificationDelta } from './gamification';
import {
  CaptureBounds,
  ExtractionIdWire,
  ShareFetchErrorCode,
  ShareIncomingMeta,
  UpdateState,
} from './records';
import { Id } from './session';
import { LanguageCode, ModelId, WhisperkitModelId } from './settings';

const Amount = z.number().nonnegative();
const Count = z.int().nonnegative();
const Fraction = z.number().min(0).max(1);

const Failed = z.object({ ok: z.literal(false), error: z.string() });
/** In the last record of a job's progress. */
const Finished = z.discriminatedUnion('ok', [z.object({ ok: z.literal(true) }), Failed]);

const SourceId = z.string().min(1).max(256);
/** Absent means 'desktop'. */
const SourceKind = z.enum(['desktop', 'camera']).optional();
const FrameWidth = z.int().min(1).max(7680);
const JpegQuality = z.int().min(1).max(100);
const IntervalMs = z.int().min(1).max(60_000);

/** What the main process tells the hidden capture window to do. */
const CaptureCommand = z.discriminatedUnion('kind', [
  z.object({
    kind: z.literal('start'),
    sessionId: Id,
    // A screen or window, or the device id of a camera ("default" for any).
    sourceId: SourceId,
    sourceName: z.string(),
    sourceKind: SourceKind,
    // Wall-clock time that the times of frames and segments are measured from.
    sessionStartMs: Count,
    maxWidth: FrameWidth,
    intervalMs: IntervalMs,
    jpegQuality: JpegQuality,
    // The number of the first frame, and below that of the first video segment.
    startIndex: Count,
    crop: z.object({ x: Fraction, y: Fraction, width: Fraction, height: Fraction }).nullable(),
    video: z.object({ enabled: z.boolean(), timesliceMs: IntervalMs, startSeg: Count }),
    // Absent means that frames are taken.
    frames: z.object({ enabled: z.boolean() }).optional(),
  }),
  z.object({
    kind: z.literal('setSource'),
    sessionId: Id,
    sourceId: SourceId,
    sourceName: z.string(),
    sourceKind: SourceKind,
    maxWidth: FrameWidth.optional(),
  }),
  z.object({ kind: z.literal('pause'), sessionId: Id }),
  z.object({ kind: z.literal('resume'), sessionId: Id }),
  z.object({ kind: z.literal('stop'), sessionId: Id }),
  // Takes a frame at each of these seconds of an imported video.
  z.object({
    kind: z.literal('extractVideo'),
    sessionId: Id,
    videoUrl: z.string().min(1).max(2048),
    timestamps: z.array(Amount).max(1000),
    maxWidth: FrameWidth,
    jpegQuality: JpegQuality,
  }),
]);

/**
 * What the main process tells the windows without being asked. Every event goes to every window,
 * but for 'capture:command'. Those of one sender arrive in order.
 */
export const events = {
  // ---- Transcription and language models

  /** One record at the start, one a segment, and a last one with `finished` or `error`. */
  'transcription:progress': z.object({
    sessionId: z.string(),
    doneSec: Amount,
    totalSec: Amount,
    segment: z.object({ startSec: Amount, endSec: Amount, text: z.string() }).optional(),
    finished: z.object({ utterances: Count, language: z.string(), durationMs: Amount }).optional(),
    // "cancelled" for a run that was cancelled.
    error: z.string().optional(),
  }),
  'llm:ollamaPullProgress': z.object({
    name: z.string(),
    status: z.string(),
    bytesDone: Amount.optional(),
    bytesTotal: Amount.optional(),
    finished: Finished.optional(),
  }),
  /** A piece of text as the language model writes it. Without `extractionId`: the primary reading. */
  'ai:streamDelta': z.object({
    kind: z.enum(['summary', 'extract']),
    sessionId: Id,
    extractionId: ExtractionIdWire.optional(),
    delta: z.string(),
    // What came before is void: the model begins anew, or was only thinking aloud.
    restart: z.boolean().optional(),
  }),
  'ai:jobEstimate': z.object({
    kind: z.enum(['summary', 'tasks', 'decisions']),
    sessionId: Id,
    extractionId: Id.optional(),
    estimateMs: z.int().positive(),
    // Enough earlier jobs were timed to show the number.
    confident: z.boolean(),
  }),
  'llm:ollamaAutostart': z.object({
    phase: z.enum(['starting', 'done']),
    ok: z.boolean().optional(),
    error: z.string().optional(),
  }),
  'ollamaCuda:downloadProgress': z.object({
    phase: z.enum(['downloading', 'installing']),
    bytesDone: Count,
    bytesTotal: Count,
    finished: Finished.optional(),
  }),
  'whisper:modelDownloadProgress': z.object({
    modelId: ModelId,
    bytesDone: Count,
    bytesTotal: Count,
    finished: z
      .discriminatedUnion('ok', [z.object({ ok: z.literal(true), bytes: Count }), Failed])
      .optional(),
  }),
  /** Has no last record: the request's answer marks the end. */
  'whisperkit:modelDownloadProgress': z.object({ modelId: WhisperkitModelId, bytesDone: Count }),

  // ---- Recording

  'recording:hudState': z.object({
    active: z.boolean(),
    paused: z.boolean(),
    sessionId: z.string().nullable(),
    title: z.string(),
    elapsedSec: Amount,
    // The microphone's level.
    peak: Fraction.optional(),
    // 0 or absent: no auto-stop.
    autoStopSec: Amount.optional(),
  }),
  'recording:controlRequest': z.object({
    kind: z.enum(['pause', 'resume', 'stop', 'switchSource']),
  }),
  /** The main process ended a recording by itself; the main window does what was to follow. */
  'recording:afterStopPipeline': z.object({
    sessionId: Id,
    afterStop: z.object({ transcribe: z.boolean(), summarize: z.boolean(), extract: z.boolean() }),
    language: LanguageCode.nullish(),
  }),
  'recording:captureFallbackPending': z.object({
    active: z.boolean(),
    sessionId: Id,
    sourceId: z.string().nullable(),
    sourceName: z.string().nullable(),
    reason: z.string().nullable(),
    // Null: the question stays until it is answered.
    deadlineMs: z.int().nullable(),
    // Capture already went on with the full screen; nothing is asked.
    recovered: z.boolean().optional(),
    // The user seems to share another window.
    sharing: z.boolean().optional(),
  }),
  /** The computer's sound or the video can't be written, or can be again: what waited is there then. */
  'recording:unwritten': z.object({ active: z.boolean() }),
  /** To the hidden capture window only. */
  'capture:command': CaptureCommand,
  'quickRecord:start': z.object({
    sourceId: z.string(),
    crop: z
      .object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() })
      .optional(),
    captureBounds: CaptureBounds.optional(),
  }),

  // ---- The application, its menus and updates

  'update:state': UpdateState,
  'menu:openSettings': z.strictObject({}),
  'menu:session': z.object({
    action: z.enum([
      'continue',
      'moveToFolder',
      'reveal',
      'note',
      'moveSpace',
      'retranscribe',
      'delete',
    ]),
  }),
  'study:openHome': z.strictObject({}),

  // ---- Sessions, search and folder views

  /** Something other than a window created or changed a session. */
  'sessions:changed': z.object({ sessionId: Id }),
  'searchIndex:embedProgress': z.object({ embedded: Count, total: Count, model: z.string() }),
  'folder:viewUpdated': z.object({
    folderId: z.string(),
    view: z.enum(['study', 'graph', 'queue', 'mastery']),
  }),

  // ---- Studying and shared lessons

  'gamification:event': GamificationDelta,
  /** The phone has brought what was earned or answered there. */
  'study:changed': z.strictObject({}),
  /** The upload of its sound began, went on or ended. */
  'media:uploadChanged': z.object({ sessionId: Id }),
  'share:progress': z.object({
    sessionId: Id,
    phase: z.enum(['packaging', 'uploading', 'notifying', 'done']),
    // Within the phase.
    pct: z.number().min(0).max(100),
  }),
  /** A share link was opened. The window sends `secret` back when the user accepts. */
  'share:incoming': z.object({
    shareId: z.string(),
    secret: z.string(),
    meta: ShareIncomingMeta.nullable(),
    error: ShareFetchErrorCode.optional(),
  }),
  'lesson:openFile': z.object({ path: z.string() }),
  'share:incomingProgress': z.object({
    shareId: z.string(),
    phase: z.enum(['downloading', 'importing', 'done']),
    bytesDone: Amount,
    bytesTotal: Amount,
  }),
};

export type EventName = keyof typeof events;
export type EventPayload<E extends EventName> = z.infer<(typeof events)[E]>;
