import { z } from 'zod';
import { LlmProvider, ModelId, WhisperkitModelId } from '../settings';
import { Count, Empty } from './common';

const ChatMessage = z.object({ role: z.enum(['user', 'assistant']), content: z.string().min(1) });

const ModelFile = z.object({ id: ModelId, bytes: Count });

const NamedModel = z.object({ id: ModelId });

const NamedWhisperkitModel = z.object({ id: WhisperkitModelId });

/** null removes what is stored; absent or empty keeps it. */
const ChangedText = z.string().nullish();

export const models = {
  'ai:ping': {
    input: Empty,
    output: z.object({ pid: z.int().positive(), uptimeMs: z.number().nonnegative() }),
  },
  'ai:echo': {
    input: z.object({ text: z.string().min(1).max(8192) }),
    output: z.object({ text: z.string(), at: z.int() }),
  },
  'ai:chat': {
    input: z.object({
      messages: z.array(ChatMessage).min(1),
      system: z.string().optional(),
      model: z.string().optional(),
      maxOutputTokens: z.int().positive().max(8192).optional(),
      temperature: z.number().min(0).max(2).optional(),
    }),
    output: z.object({
      text: z.string(),
      providerName: z.string(),
      modelUsed: z.string(),
      inputTokens: Count.optional(),
      outputTokens: Count.optional(),
    }),
  },
  'ai:status': {
    input: Empty,
    output: z.object({ configured: z.boolean(), provider: LlmProvider }),
  },

  'llm:getConfig': {
    input: Empty,
    output: z.object({
      provider: LlmProvider,
      // The key itself never leaves the main process.
      openaiKeySet: z.boolean(),
      openaiBaseUrl: z.string().optional(),
      openaiModel: z.string().optional(),
      ollamaUrl: z.string().optional(),
      ollamaModel: z.string().optional(),
      ollamaThinking: z.boolean().optional(),
      cloudTokenPresent: z.boolean().optional(),
      secureStorageAvailable: z.boolean(),
    }),
  },
  'llm:setConfig': {
    input: z.object({
      provider: LlmProvider,
      openaiApiKey: ChangedText,
      openaiBaseUrl: ChangedText,
      openaiModel: ChangedText,
      ollamaUrl: ChangedText,
      ollamaModel: ChangedText,
      ollamaThinking: z.boolean().nullish(),
    }),
    output: z.object({ providerName: z.string() }),
  },
  'llm:test': {
    input: Empty,
    output: z.object({
      ok: z.boolean(),
      providerName: z.string().optional(),
      modelUsed: z.string().optional(),
      sample: z.string().optional(),
      error: z.string().optional(),
    }),
  },
  'llm:ollamaListModels': {
    input: z.object({ url: z.string().optional() }),
    output: z.object({
      reachable: z.boolean(),
      models: z.array(
        z.object({ name: z.string(), sizeBytes: z.number().nonnegative().optional() }),
      ),
      error: z.string().optional(),
    }),
  },
  'llm:ollamaPull': {
    input: z.object({ name: z.string().min(1).max(256), url: z.string().optional() }),
    output: z.object({ ok: z.boolean(), error: z.string().optional() }),
  },

  'ollamaCuda:status': {
    input: Empty,
    output: z.object({
      state: z.enum(['unsupported', 'available', 'downloading', 'installed']),
      approxBytes: Count,
    }),
  },
  'ollamaCuda:download': { input: Empty, output: Empty },
  'ollamaCuda:cancelDownload': { input: Empty, output: Empty },

  'whisper:listInstalledModels': {
    input: Empty,
    output: z.object({ models: z.array(ModelFile) }),
  },
  'whisper:downloadModel': { input: NamedModel, output: ModelFile },
  'whisper:deleteModel': { input: NamedModel, output: Empty },
  'whisper:cancelDownload': { input: NamedModel, output: Empty },
  'whisper:revealLastErrorLog': {
    input: Empty,
    output: z.object({ revealed: z.boolean(), path: z.string().nullable() }),
  },
  'whisperkit:status': {
    input: Empty,
    output: z.object({
      installed: z.boolean(),
      binaryPath: z.string(),
      models: z.array(WhisperkitModelId),
    }),
  },
  'whisperkit:downloadModel': { input: NamedWhisperkitModel, output: Empty },
  'whisperkit:deleteModel': { input: NamedWhisperkitModel, output: Empty },
};
