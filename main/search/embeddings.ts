import { z } from 'zod';
import type { SemanticStatus } from '../../shared/contracts/search';
import { DEFAULT_EMBED_MODEL, type Settings } from '../../shared/settings';
import { ensureOllamaRunning } from '../ai/ollamaServer';
import { resolveLlmConfig } from '../ai/resolvedLlmConfig';
import { emitEvent } from '../core/ipc';
import { getSettings, updateSettings } from '../core/settings';
import { askIndex } from './askIndex';

// Search by meaning, with vectors from the local model server. Whenever something for it is missing,
// search goes by words alone.

type SemanticSettings = NonNullable<Settings['semanticSearch']>;

const OFF: SemanticSettings = { enabled: false, embedModel: DEFAULT_EMBED_MODEL };

export async function semanticSettings(): Promise<SemanticSettings> {
  return (await getSettings()).semanticSearch ?? OFF;
}

export async function semanticStatus(): Promise<SemanticStatus> {
  const { enabled, embedModel: model } = await semanticSettings();
  const counts = await askIndex('vectorCounts', model);
  const modelInstalled = enabled && counts.available && (await embedServer(model, true)) !== null;
  return { enabled, model, modelInstalled, embedding: isEmbedding, ...counts };
}

/** A pass that runs while it is switched off ends after its batch. */
export async function setSemantic(enabled: boolean, embedModel?: string): Promise<SemanticStatus> {
  await updateSettings((settings) => ({
    ...settings,
    semanticSearch: {
      enabled,
      embedModel: embedModel ?? settings.semanticSearch?.embedModel ?? DEFAULT_EMBED_MODEL,
    },
  }));
  if (enabled) void startPass(true);
  return semanticStatus();
}

export function startEmbedding(): Promise<SemanticStatus> {
  void startPass(true);
  return semanticStatus();
}

// ---- The pass that gives every chunk its vector

const BATCH = 32;

let isRunning = false;
/** The pass has found something to do. */
let isEmbedding = false;

/** In the background, one at a time. Never fails. `mayStart` allows it to start the model server. */
export async function startPass(mayStart: boolean): Promise<void> {
  const { enabled, embedModel: model } = await semanticSettings();
  if (!enabled || isRunning) return;
  try {
    if (!(await askIndex('vectorCounts', model)).available) return;
    const server = await embedServer(model, mayStart);
    if (!server || isRunning) return;
    isRunning = true;
    await embedMissing(server, model).finally(() => {
      isRunning = false;
    });
  } catch (error) {
    console.error(`[searchIndex] embedding failed: ${error}`);
  }
  // Another model may have been chosen meanwhile.
  if ((await semanticSettings()).embedModel !== model) await startPass(mayStart);
}

async function embedMissing(server: string, model: string): Promise<void> {
  await askIndex('keepVectorsOf', model);
  let chunks = await askIndex('textsToEmbed', BATCH);
  if (chunks.length === 0) return;
  isEmbedding = true;
  try {
    await reportProgress(model);
    while (chunks.length > 0 && (await isWanted(model))) {
      const texts = chunks.map(({ text }) => text);
      const vectors = await embed(server, model, texts, EMBED_TIMEOUT_MS);
      const embedded = chunks.map(({ id }, place) => ({ id, vector: vectors[place]! }));
      await askIndex('storeVectors', model, embedded);
      await reportProgress(model);
      chunks = await askIndex('textsToEmbed', BATCH);
    }
  } finally {
    isEmbedding = false;
    await reportProgress(model);
  }
}

async function isWanted(model: string): Promise<boolean> {
  const { enabled, embedModel } = await semanticSettings();
  return enabled && embedModel === model;
}

async function reportProgress(model: string): Promise<void> {
  const { embedded, total } = await askIndex('vectorCounts', model);
  emitEvent('searchIndex:embedProgress', { embedded, total, model });
}

// ---- The model server

const EMBED_TIMEOUT_MS = 60_000;
const TAGS_TIMEOUT_MS = 2500;
const KEPT_MS = 30_000;

/** The windows have the model loaded onto the default server, whatever other one is configured. */
async function findServer(model: string, mayStart: boolean): Promise<string | null> {
  const { ollamaUrl } = await resolveLlmConfig();
  for (const address of ollamaUrl ? [ollamaUrl, undefined] : [undefined]) {
    const { reachable, baseUrl } = await ensureOllamaRunning(address, { spawn: mayStart });
    if (reachable && (await hasModel(baseUrl, model))) return baseUrl;
  }
  return null;
}

let kept: { model: string; url: string | null; untilMs: number } | null = null;

/** Where the model can be asked. An answer is kept for a while: searches don't wait for it again and again. */
async function embedServer(model: string, mayStart: boolean): Promise<string | null> {
  if (!mayStart && kept?.model === model && performance.now() < kept.untilMs) return kept.url;
  const url = await findServer(model, mayStart);
  if (url || !mayStart) kept = { model, url, untilMs: performance.now() + KEPT_MS };
  return url;
}

const Tags = z.object({ models: z.array(z.object({ name: z.string() })) });

async function hasModel(server: string, model: string): Promise<boolean> {
  try {
    const signal = AbortSignal.timeout(TAGS_TIMEOUT_MS);
    const answer = await fetch(`${server}/api/tags`, { signal });
    const { models } = Tags.parse(await answer.json());
    return models.some(({ name }) => name === model || name.split(':')[0] === model);
  } catch {
    return false;
  }
}

/** One vector for each text; null without a server or its model, and when anything goes wrong. */
export async function embedTexts(
  texts: string[],
  { mayStart = false, timeoutMs = EMBED_TIMEOUT_MS } = {},
): Promise<Float32Array[] | null> {
  try {
    const { embedModel: model } = await semanticSettings();
    const server = await embedServer(model, mayStart);
    return server ? await embed(server, model, texts, timeoutMs) : null;
  } catch {
    return null;
  }
}

/** The first numbers say the most, and the index holds no more of them. */
const DIMENSIONS = 256;
const Embeddings = z.object({ embeddings: z.array(z.array(z.number()).min(DIMENSIONS)) });

async function embed(
  server: string,
  model: string,
  texts: string[],
  timeoutMs: number,
): Promise<Float32Array[]> {
  const vectors: Float32Array[] = [];
  try {
    for (let first = 0; first < texts.length; first += BATCH) {
      const input = texts.slice(first, first + BATCH);
      const answer = await fetch(`${server}/api/embed`, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        redirect: 'manual', // the texts go to no other host than the user's
        body: JSON.stringify({ model, input }),
        signal: AbortSignal.timeout(timeoutMs),
      });
      if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
      const { embeddings } = Embeddings.parse(await answer.json());
      if (embeddings.length !== input.length) throw new Error('not a vector for each text');
      vectors.push(...embeddings.map(toVector));
    }
    return vectors;
  } catch (error) {
    kept = null; // the server may be gone
    throw error;
  }
}

function toVector(numbers: number[]): Float32Array {
  const first = Float32Array.from(numbers.slice(0, DIMENSIONS));
  const length = Math.hypot(...first) || 1;
  return first.map((number) => number / length);
}
