import { z } from 'zod';
import { coalescedAtomicWrite } from '../core/files';
import { emitEvent } from '../core/ipc';
import { readJson, userDataFile } from '../store/foundations';
import { isPrimary } from '../store/readings';
import type { WorkerLlmConfig } from '../worker-ai/contracts';
import { resolveLlmConfig } from './resolvedLlmConfig';

// How long the model takes, learnt from the jobs before. Rates are milliseconds for 1000 characters
// that the model has to read.

export type TimedPhase = 'summary' | 'tasks' | 'decisions';

/** Jobs of one kind on one model are as fast as each other. */
export interface TimingBucket {
  provider: WorkerLlmConfig['provider'];
  key: string;
}

const DEFAULT_RATES: Record<WorkerLlmConfig['provider'], number> = {
  openai: 120,
  ollama: 1800,
  mock: 2,
  'orbelo-cloud': 400,
};
const MIN_RATE = 1;
const MAX_RATE = 60_000;
const SAMPLES_KEPT = 10;
const CONFIDENT_FROM = 3;

/** Tells the windows how long a job that begins now will take. Answers the bucket to time it in. */
export async function emitExtractEstimate(
  phase: TimedPhase,
  sessionId: string,
  extractionId: string,
  inputChars: number,
): Promise<TimingBucket> {
  const bucket = await resolveTimingBucket(phase);
  emitEvent('ai:jobEstimate', {
    kind: phase,
    sessionId,
    ...(!isPrimary(extractionId) && { extractionId }),
    ...(await estimateJobMs(bucket, inputChars)),
  });
  return bucket;
}

export async function resolveTimingBucket(phase: TimedPhase): Promise<TimingBucket> {
  const { provider, openaiModel, ollamaModel } = await resolveLlmConfig();
  const models = { openai: openaiModel || 'default', ollama: ollamaModel || 'default' };
  const model = provider === 'openai' || provider === 'ollama' ? models[provider] : 'mock';
  return { provider, key: `${provider}:${model}:${phase}` };
}

export async function estimateJobMs(
  { provider, key }: TimingBucket,
  inputChars: number,
): Promise<{ estimateMs: number; confident: boolean }> {
  const samples = (await timings()).buckets[key] ?? [];
  const rate = samples.length > 0 ? median(samples) : DEFAULT_RATES[provider];
  return {
    estimateMs: Math.max(1, Math.round(rate * Math.max(0.1, inputChars / 1000))),
    confident: samples.length >= CONFIDENT_FROM,
  };
}

/** Never fails: an estimate is a courtesy. */
export async function recordJobSample(
  { key }: TimingBucket,
  inputChars: number,
  durationMs: number,
): Promise<void> {
  const rate = durationMs / (inputChars / 1000);
  if (!(rate >= MIN_RATE && rate <= MAX_RATE)) return;
  const { buckets } = await timings();
  buckets[key] = [...(buckets[key] ?? []), rate].slice(-SAMPLES_KEPT);
  const text = JSON.stringify({ version: 1, buckets }, null, 2);
  await coalescedAtomicWrite(timingsPath(), text).catch(() => {});
}

const Timings = z.object({
  version: z.literal(1),
  buckets: z.record(z.string(), z.array(z.number())),
});
type Timings = z.infer<typeof Timings>;

let loaded: Promise<Timings> | null = null;

function timings(): Promise<Timings> {
  const none: Timings = { version: 1, buckets: {} };
  loaded ??= readJson(timingsPath(), Timings).then(
    (read) => (read.state === 'ok' ? read.value : none),
    () => none,
  );
  return loaded;
}

function timingsPath(): string {
  return userDataFile('timings.json');
}

function median(values: number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  const middle = sorted.length / 2;
  return (sorted[Math.floor(middle)]! + sorted[Math.ceil(middle) - 1]!) / 2;
}
