import { z } from 'zod';
import { ArtifactAudience } from './artifactTypes';
import { LANGUAGE_CODES, SETTINGS_VERSION } from './choices';
import { ProductMode } from './session';

export { ALL_LANGUAGES, defaultSettings, SETTINGS_VERSION } from './choices';

/** The model on the Ollama server that computes the embeddings of semantic search. */
export const DEFAULT_EMBED_MODEL = 'embeddinggemma';

export const HexColor = z.string().regex(/^#[0-9a-fA-F]{6}$/);
export type HexColor = z.infer<typeof HexColor>;

export const LanguageCode = z.enum(LANGUAGE_CODES);
export type LanguageCode = z.infer<typeof LanguageCode>;

export const UiLanguage = z.enum(['en', 'nb']);
export type UiLanguage = z.infer<typeof UiLanguage>;

/** The whisper.cpp models; `MODEL_CATALOG` has a row for each. */
export const ModelId = z.enum([
  'tiny-q5_1',
  'small-q5_1',
  'medium-q5_0',
  'medium',
  'large-v3-q5_0',
  'large-v3',
  'large-v3-turbo',
  'large-v3-turbo-q5_0',
  'nb-whisper-large-q5_0',
]);
export type ModelId = z.infer<typeof ModelId>;

export const TranscriptionBackend = z.enum(['whisper-cpp', 'whisperkit']);
export type TranscriptionBackend = z.infer<typeof TranscriptionBackend>;

/** Model folders of the macOS engine. */
export const WhisperkitModelId = z.enum([
  'openai_whisper-tiny',
  'openai_whisper-base',
  'openai_whisper-small',
  'openai_whisper-small_216MB',
  'openai_whisper-large-v3-v20240930_turbo',
  'openai_whisper-large-v3-v20240930_turbo_632MB',
  'openai_whisper-large-v3-v20240930',
  'distil-whisper_distil-large-v3',
]);
export type WhisperkitModelId = z.infer<typeof WhisperkitModelId>;

export const CaptureQuality = z.enum(['compact', 'balanced', 'detailed', 'raw']);
export type CaptureQuality = z.infer<typeof CaptureQuality>;

export const ThemeMode = z.enum(['light', 'dark', 'system']);
export type ThemeMode = z.infer<typeof ThemeMode>;

export const ThemePalette = z.enum(['neon', 'cyan', 'emerald', 'indigo', 'custom']);
export type ThemePalette = z.infer<typeof ThemePalette>;

export const CustomTheme = z.object({
  primary: HexColor,
  summary: HexColor,
  task: HexColor,
  decision: HexColor,
});
export type CustomTheme = z.infer<typeof CustomTheme>;

export const TagGestureModifier = z.enum(['shift', 'alt', 'meta']);
export type TagGestureModifier = z.infer<typeof TagGestureModifier>;

/** "mock" stands for no language model at all, "openai" for any endpoint that speaks its protocol. */
export const LlmProvider = z.enum(['mock', 'openai', 'ollama', 'orbelo-cloud']);
export type LlmProvider = z.infer<typeof LlmProvider>;

export const LlmConfig = z.object({
  provider: LlmProvider,
  // Ciphertext of the system's secure storage, as Base64. Never sent to a window.
  openaiApiKeyEncrypted: z.string().optional(),
  openaiBaseUrl: z.string().optional(),
  openaiModel: z.string().optional(),
  ollamaUrl: z.string().optional(),
  ollamaModel: z.string().optional(),
  // Lets models that can show their reasoning do so.
  ollamaThinking: z.boolean().optional(),
});
export type LlmConfig = z.infer<typeof LlmConfig>;

const RecordId = z.string().min(1).max(64);

/**
 * `settings.json`. Files of earlier versions lack most keys, so nearly all are optional; the comment
 * says what an absent one means. Readers apply that, validation fills nothing in.
 */
export const Settings = z.object({
  schemaVersion: z.literal(SETTINGS_VERSION),
  // The first-run wizard has been finished.
  setupComplete: z.boolean(),
  // both
  productMode: ProductMode.optional(),
  // not dismissed
  cudaPromptDismissed: z.boolean().optional(),
  // The first is the default for new recordings and transcriptions.
  languages: z.array(LanguageCode).min(1),
  whisperModel: ModelId,
  // whisper-cpp
  transcriptionBackend: TranscriptionBackend.optional(),
  // openai_whisper-large-v3-v20240930_turbo_632MB
  whisperkitModel: WhisperkitModelId.optional(),
  // on
  enableLiveTranscribe: z.boolean().optional(),
  // the first of `languages`, for both
  lastRecordLanguage: LanguageCode.optional(),
  lastTranscribeLanguage: LanguageCode.optional(),
  // auto: the generators choose
  summaryLanguage: LanguageCode.optional(),
  // what the environment configures, else mock
  llm: LlmConfig.optional(),
  // all three
  recordingAutoPipeline: z
    .object({ transcribe: z.boolean(), summarize: z.boolean(), extract: z.boolean() })
    .optional(),
  // the lens of the session's space
  recordingDefaultLensId: RecordId.optional(),
  // By artifact type id, only where it differs from `DEFAULT_ARTIFACT_AUDIENCE`.
  artifactAudience: z.record(RecordId, ArtifactAudience).optional(),
  // off
  quizOpenQuestions: z.boolean().optional(),
  // on, at 19 local time
  studyReminders: z.object({ enabled: z.boolean(), hour: z.int().min(0).max(23) }).optional(),
  // 1600
  lastScreenshotMaxWidth: z.int().positive().max(7680).optional(),
  // 1
  lastScreenshotIntervalSec: z.number().positive().max(60).optional(),
  // detailed
  captureQuality: CaptureQuality.optional(),
  // off
  lastRecordVideo: z.boolean().optional(),
  // Written as false and read by nobody any more.
  lastAutoStopEnabled: z.boolean().optional(),
  // `lastAutoStopMinutes`, which older versions wrote, else an hour
  lastAutoStopSec: z.int().min(1).max(86_400).optional(),
  lastAutoStopMinutes: z.int().min(1).max(1440).optional(),
  // the system's language
  uiLanguage: UiLanguage.optional(),
  // system
  themeMode: ThemeMode.optional(),
  // neon
  themePalette: ThemePalette.optional(),
  // the windows' own custom colours
  customTheme: CustomTheme.optional(),
  // The directory person who is the user; absent: nobody.
  ownerPersonId: RecordId.optional(),
  // mailto
  emailProvider: z.enum(['mailto', 'gmail']).optional(),
  // #0E7490
  wordHeadingColor: HexColor.optional(),
  // CommandOrControl+Shift+R; empty turns it off.
  globalRecordShortcut: z.string().max(64).optional(),
  // shift
  tagGestureModifier: TagGestureModifier.optional(),
  // off, with `DEFAULT_EMBED_MODEL`
  semanticSearch: z
    .object({ enabled: z.boolean(), embedModel: z.string().min(1).max(128) })
    .optional(),
});
export type Settings = z.infer<typeof Settings>;

export interface CapturePreset {
  maxWidth: number;
  /** 0 to 100 */
  jpegQuality: number;
  /** A screenshot this close to the one before, by both measures, is dropped; null keeps all. */
  dedup: { phashMaxDistance: number; ssimMin: number } | null;
}

export const CAPTURE_QUALITY_PRESETS: Readonly<Record<CaptureQuality, CapturePreset>> = {
  compact: { maxWidth: 1600, jpegQuality: 75, dedup: { phashMaxDistance: 4, ssimMin: 0.95 } },
  balanced: { maxWidth: 1600, jpegQuality: 80, dedup: { phashMaxDistance: 2, ssimMin: 0.97 } },
  detailed: { maxWidth: 2000, jpegQuality: 88, dedup: { phashMaxDistance: 1, ssimMin: 0.99 } },
  raw: { maxWidth: 2000, jpegQuality: 90, dedup: null },
};
