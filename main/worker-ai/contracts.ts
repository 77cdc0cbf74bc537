import { z } from 'zod';
import { models } from '../../shared/contracts/models';
import { LlmProvider } from '../../shared/settings';

// What the main process and the AI worker say to each other.

/** With the key and the token in the clear: it travels between the two processes, never to disk. */
export const WorkerLlmConfig = z.object({
  provider: LlmProvider,
  openaiApiKey: z.string().optional(),
  openaiBaseUrl: z.string().optional(),
  openaiModel: z.string().optional(),
  ollamaUrl: z.string().optional(),
  ollamaModel: z.string().optional(),
  ollamaThinking: z.boolean().optional(),
  cloudEndpoint: z.string().optional(),
  cloudToken: z.string().optional(),
});
export type WorkerLlmConfig = z.infer<typeof WorkerLlmConfig>;

/** Orbelo Cloud has prompts of its own: it is told which one, and what to fill in. */
export const CloudTask = z.object({
  taskId: z.string().min(1).max(128),
  vars: z.record(z.string(), z.string()),
});
export type CloudTask = z.infer<typeof CloudTask>;

export const ChatRequest = models['ai:chat'].input.extend({
  cloud: CloudTask.optional(),
  // JSON schema that the answer is to fit. Servers that can't hold a model to it get the request without.
  schema: z.record(z.string(), z.unknown()).optional(),
});
export type ChatRequest = z.infer<typeof ChatRequest>;

export const ChatResult = models['ai:chat'].output;
export type ChatResult = z.infer<typeof ChatResult>;

const Sec = z.number().nonnegative();

export const workerContracts = {
  'worker:ping': models['ai:ping'],
  'worker:echo': models['ai:echo'],
  'worker:configureLlm': {
    input: WorkerLlmConfig,
    output: z.object({ providerName: z.string() }),
  },
  'worker:transcribeWav': {
    input: z.object({
      binaryPath: z.string().min(1),
      modelPath: z.string().min(1),
      wavPath: z.string().min(1),
      // Absent: the program finds out.
      language: z.string().min(2).max(16).optional(),
      threads: z.int().min(1).max(64).optional(),
    }),
    output: z.object({
      language: z.string(),
      segments: z.array(z.object({ startSec: Sec, endSec: Sec, text: z.string() })),
    }),
  },
  'worker:llmChat': { input: ChatRequest, output: ChatResult },
};
export type WorkerKind = keyof typeof workerContracts;
export type WorkerInput<K extends WorkerKind> = z.input<(typeof workerContracts)[K]['input']>;
export type WorkerOutput<K extends WorkerKind> = z.output<(typeof workerContracts)[K]['output']>;

const MessageId = z.string().min(1).max(64);

export const WorkerRequest = z.object({ id: MessageId, kind: z.string(), payload: z.unknown() });

export const WorkerResponse = z.discriminatedUnion('ok', [
  z.object({ id: MessageId, ok: z.literal(true), result: z.unknown() }),
  z.object({ id: MessageId, ok: z.literal(false), error: z.string() }),
]);
export type WorkerResponse = z.infer<typeof WorkerResponse>;

/** Nobody waits for the answer any more; none comes. */
export const WorkerAbort = z.object({ abort: MessageId });
export type WorkerAbort = z.infer<typeof WorkerAbort>;

/** A piece of a chat's text, as the model writes it. */
export const WorkerPartial = z.object({
  partial: z.literal(true),
  id: MessageId,
  delta: z.string(),
  // What came before was no part of the answer.
  restart: z.literal(true).optional(),
});
export type WorkerPartial = z.infer<typeof WorkerPartial>;
