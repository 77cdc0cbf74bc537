import { BUILD } from './build';
import type { ModelId, WhisperkitModelId } from './settings';

const TIERS = ['basic', 'great', 'best', 'norwegian'] as const;
export type ModelTier = (typeof TIERS)[number];

export interface SpeechModel {
  /** In the folder `whisper-models` of the user data folder. */
  filename: string;
  url: string;
  approxBytes: number;
  label: string;
  /** Only models with a tier are offered; the others still work where they are installed. */
  tier?: ModelTier;
  /** The one that the first-run wizard installs. */
  recommended?: boolean;
}

export const MIB = 1024 * 1024;

export const MODEL_CATALOG: Readonly<Record<ModelId, SpeechModel>> = {
  'tiny-q5_1': whisperModel('ggml-tiny-q5_1.bin', 32, 'Tiny'),
  'small-q5_1': { ...whisperModel('ggml-small-q5_1.bin', 190, 'Small'), tier: 'basic' },
  'medium-q5_0': whisperModel('ggml-medium-q5_0.bin', 514, 'Medium (q5_0)'),
  medium: whisperModel('ggml-medium.bin', 1530, 'Medium (f16)'),
  'large-v3-q5_0': whisperModel('ggml-large-v3-q5_0.bin', 1100, 'Large v3 (q5_0)'),
  'large-v3': whisperModel('ggml-large-v3.bin', 3094, 'Large v3 (f16)'),
  'large-v3-turbo': {
    ...whisperModel('ggml-large-v3-turbo.bin', 1624, 'Large v3 Turbo (f16)'),
    tier: 'best',
  },
  'large-v3-turbo-q5_0': {
    ...whisperModel('ggml-large-v3-turbo-q5_0.bin', 625, 'Large v3 Turbo (q5_0)'),
    tier: 'great',
    recommended: true,
  },
  // Trained on Norwegian speech: better with dialects and names, weaker with English words.
  'nb-whisper-large-q5_0': {
    filename: 'ggml-nb-whisper-large-q5_0.bin',
    url: hubUrl('NbAiLab/nb-whisper-large', 'ggml-model-q5_0.bin'),
    approxBytes: 1031 * MIB,
    label: 'NB-Whisper Large (q5_0)',
    tier: 'norwegian',
  },
};

export const DEFAULT_WHISPERKIT_MODEL: WhisperkitModelId =
  'openai_whisper-large-v3-v20240930_turbo_632MB';

/** The models to choose from, one a tier. */
export const WHISPER_TIERS: readonly { id: ModelId; tier: ModelTier }[] = TIERS.flatMap((tier) => {
  const ids = Object.keys(MODEL_CATALOG) as ModelId[];
  return ids.filter((id) => MODEL_CATALOG[id].tier === tier).map((id) => ({ id, tier }));
});

function whisperModel(filename: string, mib: number, label: string): SpeechModel {
  const url = hubUrl('ggerganov/whisper.cpp', filename);
  return { filename, url, approxBytes: mib * MIB, label };
}

function hubUrl(repository: string, file: string): string {
  return `${BUILD.modelHub}/${repository}/resolve/main/${file}`;
}
