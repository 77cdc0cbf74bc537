import { failure } from '../../shared/failures';
import { captureLog } from '../store/sessions';
import type { ChatRequest, ChatResult, CloudTask } from '../worker-ai/contracts';
import { aiWorker } from './worker';

/** Which model answered, and how long it took from the request to the usable answer. */
export interface LlmCallMeta {
  providerName: string;
  modelUsed: string;
  inputTokens?: number;
  outputTokens?: number;
  durationMs: number;
}

export interface StructuredRequest {
  system: string;
  userPrompt: string;
  opts?: { maxOutputTokens?: number; temperature?: number };
  cloud?: CloudTask;
}

export async function llmExtractArray(
  request: StructuredRequest,
): Promise<{ items: unknown[]; meta: LlmCallMeta }> {
  const { value, meta } = await extract(request, {
    parse: tryParseArray,
    defaults: { maxOutputTokens: 8192, temperature: 0.2 },
    repair:
      'Reply with ONLY a JSON array (no prose, no code fences). Same content as before, just well-formed JSON.',
    askAgain:
      'Reply now with ONLY a JSON array, no prose, no code fences. If nothing qualifies, reply with []',
  });
  return { items: value, meta };
}

export async function llmExtractObject(
  request: StructuredRequest,
): Promise<{ object: Record<string, unknown>; meta: LlmCallMeta }> {
  const { value, meta } = await extract(request, {
    parse: tryParseObject,
    defaults: { maxOutputTokens: 512, temperature: 0 },
    repair:
      'Reply with ONLY a single JSON object (no prose, no code fences). Same content as before, just well-formed JSON.',
    askAgain: 'Reply now with ONLY a single JSON object, no prose, no code fences.',
  });
  return { object: value, meta };
}

interface Shape<T> {
  parse: (text: string) => T | null;
  defaults: { maxOutputTokens: number; temperature: number };
  /** After an answer without usable JSON, and after an empty one. */
  repair: string;
  askAgain: string;
}

/** Asks once more when the first answer holds nothing usable, and then gives up. */
async function extract<T>(
  { system, userPrompt, opts, cloud }: StructuredRequest,
  { parse, defaults, repair, askAgain }: Shape<T>,
): Promise<{ value: T; meta: LlmCallMeta }> {
  const startedAt = Date.now();
  const ask = (messages: ChatRequest['messages'], more: Partial<ChatRequest>) =>
    aiWorker.call('worker:llmChat', { system, messages, ...defaults, ...opts, ...more });

  const first = await ask([{ role: 'user', content: userPrompt }], { cloud });
  let value = parse(first.text);
  // Orbelo Cloud takes no prompts of ours, so it can't be asked to repair anything.
  if (value === null && first.providerName !== 'orbelo-cloud') {
    const messages: ChatRequest['messages'] = first.text.trim()
      ? [
          { role: 'user', content: userPrompt },
          { role: 'assistant', content: first.text },
          { role: 'user', content: repair },
        ]
      : [{ role: 'user', content: `${userPrompt}\n\n${askAgain}` }];
    value = parse((await ask(messages, { temperature: 0 })).text);
  }
  if (value === null) throw failure('llm-failed', 'LLM did not return parseable JSON');
  return { value, meta: metaFor(first, startedAt) };
}

export function metaFor(result: ChatResult, startedAt: number): LlmCallMeta {
  const { text, ...model } = result;
  return { ...model, durationMs: Date.now() - startedAt };
}

export function logAiTiming(sessionId: string, phase: string, meta: LlmCallMeta): void {
  const { providerName, modelUsed, durationMs, inputTokens = '-', outputTokens = '-' } = meta;
  captureLog(
    sessionId,
    `ai ${phase} provider=${providerName} model=${modelUsed} dur=${durationMs}ms in=${inputTokens} out=${outputTokens}`,
  );
}

// ---- Finding JSON in what a model writes

/** Also the `items` of an object. */
export function tryParseArray(text: string): unknown[] | null {
  return firstUsable(text, ['[', '{'], (value) => {
    if (Array.isArray(value)) return value;
    const items = isRecord(value) ? value.items : null;
    return Array.isArray(items) ? items : null;
  });
}

/** Also the first element of an array. */
export function tryParseObject(text: string): Record<string, unknown> | null {
  return firstUsable(text, ['{', '['], (value) => {
    const object = Array.isArray(value) ? value[0] : value;
    return isRecord(object) ? object : null;
  });
}

/** Tries the whole text, then the first span in either kind of bracket. */
function firstUsable<T>(
  text: string,
  brackets: ('[' | '{')[],
  use: (value: unknown) => T | null,
): T | null {
  const cleaned = stripJsonFences(stripThinkBlocks(text));
  const spans = [cleaned, ...brackets.map((open) => extractBalanced(cleaned, open))];
  for (const span of spans) {
    const found = span === null ? null : use(softParse(span));
    if (found !== null) return found;
  }
  return null;
}

/** Without a model's reasoning. Reasoning that was cut off leaves nothing after it. */
export function stripThinkBlocks(text: string): string {
  return text.replace(/<think>[\s\S]*?(?:<\/think>|$)/gi, '');
}

/** The inside of the first fenced block, else the text itself. */
export function stripJsonFences(text: string): string {
  return (/```(?:json)?\s*([\s\S]*?)```/i.exec(text)?.[1] ?? text).trim();
}

/** Undefined when the text isn't JSON, even without its trailing commas. */
function softParse(text: string): unknown {
  for (const candidate of [text, text.replace(/,(?=\s*[}\]])/g, '')]) {
    try {
      return JSON.parse(candidate);
    } catch {
      // The next one may do.
    }
  }
  return undefined;
}

/** From the first such bracket to the one that closes it; brackets in quoted texts don't count. */
export function extractBalanced(text: string, open: '[' | '{'): string | null {
  const close = open === '[' ? ']' : '}';
  const start = text.indexOf(open);
  if (start < 0) return null;
  let depth = 0;
  let isInString = false;
  for (let at = start; at < text.length; at++) {
    const character = text[at];
    if (isInString) {
      if (character === '\\') at++;
      else if (character === '"') isInString = false;
    } else if (character === '"') isInString = true;
    else if (character === open) depth++;
    else if (character === close && --depth === 0) return text.slice(start, at + 1);
  }
  return null;
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

// ---- Cited utterances

/** The cited ids that exist, each once; models like to leave the brackets of `[u17]` on. */
export function normaliseSourceIds(raw: unknown, validIds: { has(id: string): boolean }): string[] {
  if (!Array.isArray(raw)) return [];
  const ids = raw
    .filter((id) => typeof id === 'string')
    .map((id) =>
      id
        .trim()
        .replace(/^\[+|\]+$/g, '')
        .trim(),
    );
  return [...new Set(ids)].filter((id) => validIds.has(id));
}
