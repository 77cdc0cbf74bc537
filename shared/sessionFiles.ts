import { z } from 'zod';
import { failure } from './failures';
import { Confidence, FloatSeconds, Id, Session, Version } from './session';

// ---- Transcript

export const Speaker = z.object({
  id: Id,
  label: z.string().min(1).max(128).optional(),
});
export type Speaker = z.infer<typeof Speaker>;

export const Utterance = z.object({
  id: Id,
  speakerId: Id,
  startSec: FloatSeconds,
  endSec: FloatSeconds,
  text: z.string(),
  confidence: Confidence.optional(),
  // "live" until the pass over the whole recording replaces it.
  kind: z.enum(['live', 'final']).optional(),
});
export type Utterance = z.infer<typeof Utterance>;

export const TranscriptProgress = z.object({
  doneSec: FloatSeconds,
  totalSec: FloatSeconds,
});
export type TranscriptProgress = z.infer<typeof TranscriptProgress>;

/** One track is mostly an echo of the other, so the player starts with this one alone. */
export const PlaybackHint = z.object({
  source: z.enum(['mic', 'system']),
  crossTrackPairs: z.int().nonnegative(),
});
export type PlaybackHint = z.infer<typeof PlaybackHint>;

export const Transcript = z.object({
  schemaVersion: Version,
  sessionId: Id,
  // "unknown" when the recogniser detected none.
  language: z.string().min(2).max(16).optional(),
  speakers: z.array(Speaker),
  utterances: z.array(Utterance),
  // Only in an unfinished run, which the next one takes up from here.
  progress: TranscriptProgress.optional(),
  playbackHint: PlaybackHint.optional(),
});
export type Transcript = z.infer<typeof Transcript>;

// ---- Tasks, decisions and mentions; `sources` are the utterances an item was drawn from

/** The user has written or changed it, so a new reading leaves it as it is. */
const Added = z.boolean().optional();

export const TaskItem = z.object({
  id: Id,
  title: z.string().min(1).max(1024),
  assignee: z.string().max(256).optional(),
  // As the language model gave it: a date, or a date and time.
  deadline: z.string().max(64).optional(),
  notes: z.string().max(4096).optional(),
  sources: z.array(Id),
  reviewed: z.boolean(),
  done: z.boolean().optional(),
  added: Added,
});
export type TaskItem = z.infer<typeof TaskItem>;

export const Tasks = listOf(TaskItem);
export type Tasks = z.infer<typeof Tasks>;

export const Decision = z.object({
  id: Id,
  text: z.string().min(1).max(2048),
  rationale: z.string().max(4096).optional(),
  sources: z.array(Id),
  reviewed: z.boolean(),
  added: Added,
});
export type Decision = z.infer<typeof Decision>;

export const Decisions = listOf(Decision);
export type Decisions = z.infer<typeof Decisions>;

/** Spelled "organization" here, while the directory's own kind is "organisation". */
export const MentionKind = z.enum(['person', 'project', 'organization']);
export type MentionKind = z.infer<typeof MentionKind>;

export const MentionItem = z.object({
  id: Id,
  kind: MentionKind,
  name: z.string().min(1).max(256),
  aliases: z.array(z.string().max(256)).optional(),
  sources: z.array(Id),
  reviewed: z.boolean(),
  // Kept, so that it can be restored and a new extraction doesn't bring the name back.
  dismissed: z.boolean().optional(),
  // Links to the directory; the record may have been deleted since.
  personId: Id.optional(),
  organisationId: Id.optional(),
  projectId: Id.optional(),
});
export type MentionItem = z.infer<typeof MentionItem>;

export const Mentions = listOf(MentionItem);
export type Mentions = z.infer<typeof Mentions>;

function listOf<I extends z.ZodType>(item: I) {
  return z.object({ schemaVersion: Version, sessionId: Id, items: z.array(item) });
}

// ---- Timeline: derived from the other files, so it may be deleted at any time

export const TimelineEvent = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('utterance'), atSec: FloatSeconds, utteranceId: Id }),
  z.object({ kind: z.literal('screenshot'), atSec: FloatSeconds, path: z.string().min(1) }),
  z.object({ kind: z.literal('task'), atSec: FloatSeconds, taskId: Id }),
  z.object({ kind: z.literal('decision'), atSec: FloatSeconds, decisionId: Id }),
  z.object({
    kind: z.literal('pause'),
    atSec: FloatSeconds,
    // Absent when the recording ended during the pause.
    durationSec: FloatSeconds.optional(),
  }),
]);
export type TimelineEvent = z.infer<typeof TimelineEvent>;

export const Timeline = z.object({
  schemaVersion: Version,
  sessionId: Id,
  events: z.array(TimelineEvent),
});
export type Timeline = z.infer<typeof Timeline>;

// ---- Video

export const VideoSegment = z.object({
  // Under `video/`: "seg-000.webm".
  file: z.string().min(1).max(64),
  startSec: FloatSeconds,
  sourceName: z.string(),
  sourceId: z.string(),
  // Known once the finished segment has been made seekable.
  durationSec: FloatSeconds.optional(),
});
export type VideoSegment = z.infer<typeof VideoSegment>;

/** `video/manifest.json` */
export const VideoManifest = z.object({
  schemaVersion: Version,
  mimeType: z.string(),
  segments: z.array(VideoSegment),
});
export type VideoManifest = z.infer<typeof VideoManifest>;

// ---- Reading and writing

/**
 * The lists of other readings and their translations (`extractions/<id>/tasks.nb.json`) have the
 * same shape and go under the same names.
 */
export const sessionFiles = {
  'session.json': Session,
  'transcript.json': Transcript,
  'tasks.json': Tasks,
  'decisions.json': Decisions,
  'mentions.json': Mentions,
  'timeline.json': Timeline,
};
export type SessionFileName = keyof typeof sessionFiles;
export type SessionFile<F extends SessionFileName> = z.output<(typeof sessionFiles)[F]>;

export function parseSessionFile<F extends SessionFileName>(file: F, text: string): SessionFile<F> {
  return parseJson<unknown>(file, sessionFiles[file], text) as SessionFile<F>;
}

/** Checks the text of any JSON file. `file` only names it in the errors. */
export function parseJson<T>(file: string, schema: z.ZodType<T>, text: string): T {
  let value: unknown;
  try {
    value = JSON.parse(text.replace(/^\uFEFF/, '')); // some editors begin a file with this mark
  } catch (error) {
    throw failure('file-damaged', `${file}: invalid JSON — ${(error as Error).message}`);
  }
  const result = schema.safeParse(value);
  if (result.success) return result.data;
  throw failure(
    'file-damaged',
    `${file}: schema mismatch — ${result.error.issues.length} issue(s)`,
  );
}

export function serializeSessionFile<F extends SessionFileName>(
  file: F,
  value: z.input<(typeof sessionFiles)[F]>,
): string {
  const result = sessionFiles[file].safeParse(value);
  if (!result.success) {
    const count = result.error.issues.length;
    throw new Error(`${file}: refusing to write invalid value — ${count} issue(s)`);
  }
  return JSON.stringify(result.data, null, 2);
}
