import { z } from 'zod';
import { EDITIONS, type EditionCapabilities } from './editions';
import { EntityKind, PropertyField, RelationTypeColor } from './relations';
import { Session, Space } from './session';

/**
 * Records that travel between the main process and the windows. Those named `…Wire` are stored
 * records on their way: checked when they were stored, so they are described more loosely here.
 * A field that isn't described doesn't arrive.
 */

const WireId = z.string().min(1).max(64);
const Count = z.int().nonnegative();

// ---- The computer

export const Platform = z.enum(['darwin', 'win32', 'linux']);
export type Platform = z.infer<typeof Platform>;

/** The privacy controls of macOS; 'unsupported' everywhere else. */
export const PermissionKind = z.enum(['microphone', 'screen', 'accessibility']);
export type PermissionKind = z.infer<typeof PermissionKind>;

export const PermissionStatus = z.enum([
  'granted',
  'denied',
  'not-determined',
  'restricted',
  'unsupported',
]);
export type PermissionStatus = z.infer<typeof PermissionStatus>;

export const AllPermissionStatuses = z.object({
  microphone: PermissionStatus,
  screen: PermissionStatus,
  accessibility: PermissionStatus,
});
export type AllPermissionStatuses = z.infer<typeof AllPermissionStatuses>;

export const EditionId = z.enum(EDITIONS);

export const EditionCapabilitiesSchema = z.object({
  cloudAi: z.boolean(),
  contentSync: z.boolean(),
  mediaUpload: z.boolean(),
  emailSummaryToSelf: z.boolean(),
  shareLinks: z.boolean(),
  social: z.boolean(),
}) satisfies z.ZodType<EditionCapabilities>;

export const AppInfo = z.object({
  appVersion: z.string(),
  buildDate: z.string(),
  platform: Platform,
  arch: z.string(),
  versions: z.object({
    shell: z.string(),
    browserEngine: z.string(),
    scriptRuntime: z.string(),
  }),
  paths: z.object({ userData: z.string() }),
  edition: EditionId,
  capabilities: EditionCapabilitiesSchema,
});
export type AppInfo = z.infer<typeof AppInfo>;

/** An update on its way, from 'available' to 'ready' to install. */
export const UpdateState = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('idle') }),
  z.object({
    kind: z.literal('available'),
    version: z.string(),
    releaseDate: z.string().optional(),
    notes: z.string().optional(),
  }),
  z.object({
    kind: z.literal('downloading'),
    version: z.string(),
    percent: z.number().min(0).max(100),
  }),
  z.object({ kind: z.literal('ready'), version: z.string() }),
  z.object({ kind: z.literal('error'), message: z.string() }),
]);
export type UpdateState = z.infer<typeof UpdateState>;

// ---- Sessions

/** The files directly inside one of a session's media folders. */
export const ChunkStats = z.object({ count: Count, bytes: Count });
export type ChunkStats = z.infer<typeof ChunkStats>;

export const SessionListItem = z.object({
  session: Session,
  path: z.string(),
  mic: ChunkStats,
  systemAudio: ChunkStats,
  screenshots: ChunkStats,
  video: ChunkStats,
  // Both relative to the session's folder.
  firstScreenshotPath: z.string().nullable(),
  // With "?v=" and the file's time behind it, so that a new cover is loaded again.
  thumbnailPath: z.string().nullable(),
});
export type SessionListItem = z.infer<typeof SessionListItem>;

/** In the desktop's screen coordinates. */
export const CaptureBounds = z.object({
  x: z.number(),
  y: z.number(),
  width: z.number().positive(),
  height: z.number().positive(),
});
export type CaptureBounds = z.infer<typeof CaptureBounds>;

/** A note pinned to a moment of the recording. */
export const VideoNoteWire = z.object({
  id: z.string(),
  seekSec: z.number().nonnegative(),
  text: z.string(),
  createdAt: z.string(),
  updatedAt: z.string().optional(),
});
export type VideoNoteWire = z.infer<typeof VideoNoteWire>;

// ---- Folders

const Tag = z.string().min(1).max(64);

export const DynamicMatchWire = z.object({
  allTags: z.array(Tag).optional(),
  anyTags: z.array(Tag).optional(),
});
export type DynamicMatchWire = z.infer<typeof DynamicMatchWire>;

/** A manual folder lists its sessions, a dynamic one finds them by their tags. */
export const FolderWire = z.discriminatedUnion('kind', [
  z.object({
    id: WireId,
    name: z.string().min(1).max(128),
    kind: z.literal('manual'),
    space: Space,
    sessionIds: z.array(WireId),
    parentId: WireId.nullable(),
    bulletColor: z
      .string()
      .regex(/^#[0-9a-fA-F]{6}$/)
      .optional(),
    defaultLensId: WireId.optional(),
    allowedLensIds: z.array(WireId).optional(),
  }),
  z.object({
    id: WireId,
    name: z.string().min(1).max(128),
    kind: z.literal('dynamic'),
    space: Space,
    match: DynamicMatchWire,
  }),
]);
export type FolderWire = z.infer<typeof FolderWire>;

// ---- Relations of the directory

export const PropertyFieldWire = PropertyField;
export type PropertyFieldWire = PropertyField;

const Color = RelationTypeColor;
export const ARTIFACT_COLORS = Color.options;

export const RelationTypeWire = z.object({
  id: z.string(),
  name: z.string(),
  forwardVerb: z.string(),
  inverseVerb: z.string(),
  aKind: EntityKind,
  bKind: EntityKind,
  properties: z.array(PropertyFieldWire),
  description: z.string().optional(),
  color: Color,
  symmetric: z.boolean().optional(),
  builtin: z.boolean().optional(),
  createdAt: z.string(),
});
export type RelationTypeWire = z.infer<typeof RelationTypeWire>;

export const RelationWire = z.object({
  id: z.string(),
  type: z.string(),
  aKind: EntityKind,
  aId: z.string(),
  bKind: EntityKind,
  bId: z.string(),
  properties: z.record(z.string(), z.string()).optional(),
  createdAt: z.string(),
});
export type RelationWire = z.infer<typeof RelationWire>;

/** A relation as seen from one of its two ends. */
export const EnrichedRelationWire = z.object({
  relation: RelationWire,
  otherKind: EntityKind,
  otherId: z.string(),
  otherName: z.string(),
  otherImage: z.string().optional(),
  // Seen from the B side: it reads with the type's `inverseVerb`.
  reversed: z.boolean(),
  // Sessions that mention both ends.
  sharedSessions: Count.optional(),
  firstSharedAt: z.string().optional(),
  lastSharedAt: z.string().optional(),
});
export type EnrichedRelationWire = z.infer<typeof EnrichedRelationWire>;

// ---- Lenses, artifacts and readings

export const PromptTemplateWire = z.object({ system: z.string(), user: z.string() });
export type PromptTemplateWire = z.infer<typeof PromptTemplateWire>;

export const LensWire = z.object({
  id: z.string(),
  name: z.string(),
  description: z.string().optional(),
  artifactTypeIds: z.array(z.string()),
  // By artifact type id, or by the key of a variant.
  prompts: z.record(z.string(), PromptTemplateWire),
  color: Color,
  icon: z.string().optional(),
  // The built-in lens that a user's preset comes from.
  basedOn: z.string().optional(),
  builtin: z.boolean().optional(),
  createdAt: z.string(),
});
export type LensWire = z.infer<typeof LensWire>;

export const ArtifactTypeWire = z.object({
  id: z.string(),
  name: z.string(),
  render: z.enum(['markdown', 'list', 'flashcards']),
  fields: z.array(PropertyFieldWire),
  description: z.string().optional(),
  color: Color,
  builtin: z.boolean().optional(),
  createdAt: z.string(),
});
export type ArtifactTypeWire = z.infer<typeof ArtifactTypeWire>;

/** Names a reading of a session; its own first one is "primary". */
export const ExtractionIdWire = z
  .string()
  .min(1)
  .max(64)
  .regex(/^[a-z0-9][a-z0-9_-]*$/);
export type ExtractionIdWire = z.infer<typeof ExtractionIdWire>;

export const ExtractionMetaWire = z.object({
  id: z.string(),
  lensId: z.string(),
  label: z.string().optional(),
  // Only when somebody chose it.
  outputLanguage: z.string().optional(),
  createdAt: z.string(),
  updatedAt: z.string(),
});
export type ExtractionMetaWire = z.infer<typeof ExtractionMetaWire>;

export const GenericArtifactItemWire = z.object({
  id: z.string(),
  fields: z.record(z.string(), z.string()),
  sources: z.array(z.string()).optional(),
  reviewed: z.boolean(),
  dismissed: z.boolean().optional(),
});
export type GenericArtifactItemWire = z.infer<typeof GenericArtifactItemWire>;

// ---- Quizzes

export const QuizQuestionWire = z.object({
  id: z.string(),
  kind: z.enum(['mcq', 'open']),
  question: z.string(),
  options: z.array(z.string()).length(4).optional(),
  correctIndex: z.int().min(0).max(3).optional(),
  expectedAnswer: z.string().optional(),
  explanation: z.string().optional(),
  concept: z.string().optional(),
  sources: z.array(z.string()).optional(),
  seekSec: z.number().nonnegative().optional(),
  pageNum: z.int().positive().optional(),
  sourceText: z.string().optional(),
  sessionId: z.string().optional(),
});
export type QuizQuestionWire = z.infer<typeof QuizQuestionWire>;

export const QuizVerdictWire = z.enum(['correct', 'partial', 'wrong']);
export type QuizVerdictWire = z.infer<typeof QuizVerdictWire>;

const Percent = z.number().min(0).max(100);

export const QuizAnswerRecordWire = z.object({
  question: QuizQuestionWire,
  userAnswer: z.string().max(4096),
  scorePct: Percent,
  verdict: QuizVerdictWire,
  feedback: z.string().max(2048).optional(),
  followUpOf: z.string().max(64).optional(),
});
export type QuizAnswerRecordWire = z.infer<typeof QuizAnswerRecordWire>;

/** What an attempt holds whatever its questions were taken from. */
const attempt = {
  lensId: WireId,
  startedAt: z.string(),
  completedAt: z.string(),
  endless: z.boolean(),
  // Asked for; 0 when endless.
  questionCount: z.int().min(0).max(500),
  correct: Count,
  // Answered.
  total: z.int().min(1),
  scorePct: Percent,
};
const answers = z.array(QuizAnswerRecordWire).max(500);

export const QuizAttemptWire = z.object({
  id: WireId,
  scope: z.literal('session'),
  sessionId: WireId,
  extractionId: WireId,
  ...attempt,
  answers,
});
export type QuizAttemptWire = z.infer<typeof QuizAttemptWire>;

export const QuizAttemptSummaryWire = z.object({
  id: WireId,
  sessionId: WireId,
  sessionTitle: z.string(),
  extractionId: WireId,
  ...attempt,
});
export type QuizAttemptSummaryWire = z.infer<typeof QuizAttemptSummaryWire>;

export const FolderQuizAttemptWire = z.object({
  id: WireId,
  scope: z.literal('folder'),
  folderId: WireId,
  ...attempt,
  answers,
});
export type FolderQuizAttemptWire = z.infer<typeof FolderQuizAttemptWire>;

export const SpaceQuizAttemptWire = z.object({
  id: WireId,
  scope: z.literal('space'),
  space: Space,
  ...attempt,
  answers,
});
export type SpaceQuizAttemptWire = z.infer<typeof SpaceQuizAttemptWire>;

// ---- Shared lessons

/** What the share service says about a lesson before it is fetched. */
export const ShareIncomingMeta = z.object({
  shareId: z.string(),
  title: z.string(),
  language: z.string().nullable(),
  sender: z.string().nullable(),
  senderName: z.string().nullable(),
  message: z.string().nullable(),
  bytes: z.number().nonnegative(),
  sha256: z.string().nullable(),
  includesAudio: z.boolean(),
  createdAt: z.string().nullable(),
  expiresAt: z.string().nullable(),
});
export type ShareIncomingMeta = z.infer<typeof ShareIncomingMeta>;

export const ShareFetchErrorCode = z.enum([
  'bad_secret',
  'not_found',
  'revoked',
  'expired',
  'not_uploaded',
  'bad_hash',
  'invalid_link',
  'network',
]);
export type ShareFetchErrorCode = z.infer<typeof ShareFetchErrorCode>;

// ---- What the phone has recorded

/** The kind of the sync items that carry a `MobileRecordingRecord`. */
export const RECORDING_SYNC_KIND = 'recording';

export const MobileRecordingRecord = z.object({
  schemaVersion: z.literal(1),
  // That of the session it becomes.
  sessionId: z.string().regex(/^\d{8}T\d{6}-[0-9a-f]{6}$/),
  title: z.string().min(1).max(200),
  type: z.enum(['lecture', 'meeting', 'call']),
  folderId: z.string().optional(),
  recordedAt: z.string(),
  durationMs: z.number().nonnegative(),
  bytes: z.number().nonnegative(),
  mime: z.string(),
  language: z.string().optional(),
  deviceName: z.string().optional(),
  status: z.enum(['uploaded', 'imported', 'failed']),
  importedAt: z.string().optional(),
  error: z.string().max(64).optional(),
});
export type MobileRecordingRecord = z.infer<typeof MobileRecordingRecord>;

// ---- Weekly leagues

export const LeagueEntry = z.object({
  displayName: z.string(),
  xp: Count,
  streak: Count,
  isMe: z.boolean(),
});
export type LeagueEntry = z.infer<typeof LeagueEntry>;

export const LeagueRanking = z.object({
  code: z.string(),
  name: z.string(),
  // "2026-W25", empty when the service doesn't say.
  week: z.string(),
  entries: z.array(LeagueEntry),
});
export type LeagueRanking = z.infer<typeof LeagueRanking>;

export const LeagueRef = z.object({ code: z.string(), name: z.string() });
export type LeagueRef = z.infer<typeof LeagueRef>;

export const SocialState = z.object({
  optedIn: z.boolean(),
  displayName: z.string().nullable(),
  leagues: z.array(LeagueRef),
});
export type SocialState = z.infer<typeof SocialState>;
