import { z } from 'zod';
import { failure } from '../../shared/failures';
import { captureLog } from '../store/sessions';
import type { ChatRequest, ChatResult, CloudTask } from '../worker-ai/contracts';
import { findRecords, jsonSchemaOf } from './modelRecords';
import { aiWorker, type Subject } from './worker';

/** Which model answered, and how long it took from the request to the usable answer. */
export interface LlmCallMeta {
  providerName: string;
  modelUsed: string;
  inputTokens?: number;
  outputTokens?: number;
  durationMs: number;
}

export interface StructuredRequest<T> {
  system: string;
  userPrompt: string;
  /**
   * What one record looks like: an ordinary schema, which the model's server gets too where it takes
   * one. Answers in a slightly other form are brought into it; what doesn't fit is left out. At least
   * one member has to be required, or anything would be a record.
   */
  record: z.ZodType<T>;
  opts?: { maxOutputTokens?: number; temperature?: number };
  about?: Subject;
  cloud?: CloudTask;
}

/** An empty list means that the model has said so. An answer that can't be used is an error. */
export async function llmExtractArray<T>(
  request: StructuredRequest<T>,
): Promise<{ items: T[]; meta: LlmCallMeta }> {
  const schema = jsonSchemaOf(request.record);
  const { value, meta } = await extract(request, {
    read: (text) => findRecords(text, request.record),
    schema: { type: 'array', items: schema },
    defaults: { maxOutputTokens: 8192, temperature: 0.2 },
    repair: `Reply with ONLY a JSON array (no prose, no code fences). Same content as before, just well-formed JSON. Each element fits this schema: ${JSON.stringify(schema)}`,
    askAgain:
      'Reply now with ONLY a JSON array, no prose, no code fences. If nothing qualifies, reply with []',
  });
  return { items: value, meta };
}

export async function llmExtractObject<T>(
  request: StructuredRequest<T>,
): Promise<{ object: T; meta: LlmCallMeta }> {
  const schema = jsonSchemaOf(request.record);
  const { value, meta } = await extract(request, {
    read: (text) => findRecords(text, request.record)?.[0] ?? null,
    schema,
    defaults: { maxOutputTokens: 512, temperature: 0 },
    repair: `Reply with ONLY a single JSON object (no prose, no code fences). Same content as before, just well-formed JSON. It fits this schema: ${JSON.stringify(schema)}`,
    askAgain: 'Reply now with ONLY a single JSON object, no prose, no code fences.',
  });
  return { object: value, meta };
}

interface Form<T> {
  read: (text: string) => T | null;
  /** Of the whole answer. */
  schema: Record<string, unknown>;
  defaults: { maxOutputTokens: number; temperature: number };
  /** After an answer without usable JSON, and after an empty one. */
  repair: string;
  askAgain: string;
}

/** Asks once more when the first answer holds nothing usable, and then gives up. */
async function extract<T>(
  { system, userPrompt, opts, about, cloud }: StructuredRequest<unknown>,
  { read, schema, defaults, repair, askAgain }: Form<T>,
): Promise<{ value: T; meta: LlmCallMeta }> {
  const startedAt = Date.now();
  const ask = (messages: ChatRequest['messages'], more: Partial<ChatRequest>) =>
    aiWorker.call(
      'worker:llmChat',
      { system, messages, schema, ...defaults, ...opts, ...more },
      { about },
    );

  const first = await ask([{ role: 'user', content: userPrompt }], { cloud });
  let value = read(first.text);
  // Orbelo Cloud takes no prompts of ours, so it can't be asked to repair anything.
  if (value === null && first.providerName !== 'orbelo-cloud') {
    const messages: ChatRequest['messages'] = first.text.trim()
      ? [
          { role: 'user', content: userPrompt },
          { role: 'assistant', content: first.text },
          { role: 'user', content: repair },
        ]
      : [{ role: 'user', content: `${userPrompt}\n\n${askAgain}` }];
    value = read((await ask(messages, { temperature: 0 })).text);
  }
  if (value === null) throw failure('llm-failed', 'the answer is not in the form asked for');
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

/** Words that models write where a name or a date is missing. */
const NOTHING_KNOWN =
  /^(?:n\/?a|none|null|undefined|unknown|ukjent|(?:un|not )specified|tbd|[-–—?]+)\.?$/i;

/** For a record's schema: a name, date or the like, absent when the model doesn't know it. */
export function ifKnown(maxLength: number) {
  return z
    .string()
    .max(maxLength)
    .optional()
    .transform((text) => (text && !NOTHING_KNOWN.test(text) ? text : undefined));
}

/** The utterances whose ids stand somewhere in what a record cites, each once. */
export function normaliseSourceIds(
  cited: string[],
  validIds: { has(id: string): boolean },
): string[] {
  const ids = cited.flatMap((text) => text.match(/\w+/g) ?? []);
  return [...new Set(ids)].filter((id) => validIds.has(id));
}
