import { z } from 'zod';
import { failure } from '../../shared/failures';
import type { ChatRequest, WorkerLlmConfig } from './contracts';
import { isSchemaRefusal, notAChat, parseObject, postAdapted, reasonIn, textOf } from './http';
import type { ChatProvider } from './provider';

const PUBLIC_API = 'https://api.openai.com/v1';

/** Compatible servers leave out or empty what they don't know, and some send the text in parts. */
const Completion = z.object({
  choices: z.tuple(
    [
      z.object({
        message: z.object({
          content: z
            .union([
              z.string(),
              z.array(z.object({ type: z.string(), text: z.string().nullish() })),
            ])
            .nullish(),
        }),
      }),
    ],
    z.unknown(),
  ),
  model: z.string().nullish(),
  usage: z
    .object({ prompt_tokens: z.number().nullish(), completion_tokens: z.number().nullish() })
    .nullish(),
});

interface CompletionRequest {
  model: string;
  max_tokens?: number;
  temperature?: number;
  messages: { role: string; content: string }[];
  response_format?: object;
}

/** Talks to any endpoint that offers OpenAI's chat completions; the answer arrives whole. */
export function openAIProvider(config: WorkerLlmConfig): ChatProvider {
  const apiKey = config.openaiApiKey;
  if (!apiKey) throw failure('llm-refused', 'openai selected but no API key configured');
  const baseUrl = config.openaiBaseUrl?.trim().replace(/\/+$/, '') || PUBLIC_API;
  const defaultModel = config.openaiModel?.trim() || 'gpt-4o-mini';
  const refused = new Set<keyof CompletionRequest>();
  return {
    name: 'openai',
    async chat(request, _, signal) {
      const model = request.model ?? defaultModel;
      const body: CompletionRequest = {
        model,
        max_tokens: request.maxOutputTokens ?? 1024,
        temperature: request.temperature ?? 0.3,
        messages: [
          ...(request.system ? [{ role: 'system', content: request.system }] : []),
          ...request.messages,
        ],
        response_format: responseFormat(request),
      };
      const url = `${baseUrl}/chat/completions`;
      const headers = { authorization: `Bearer ${apiKey}` };
      try {
        const answer = await postAdapted('openai', url, body, { headers, signal, refused, adapt });
        return { providerName: 'openai', modelUsed: model, ...read(url, await textOf(answer)) };
      } catch (error) {
        // Servers quote a key they refuse, and the HTTP client one that it can't send.
        throw new Error((error as Error).message.replaceAll(apiKey, '<API key>'));
      }
    },
  };
}

/** The outermost value has to be an object there. */
function responseFormat({ schema }: ChatRequest): object | undefined {
  if (!schema) return undefined;
  const isObject = schema.type === 'object';
  const list = { type: 'object', properties: { items: schema }, required: ['items'] };
  return {
    type: 'json_schema',
    json_schema: { name: 'answer', schema: isObject ? schema : list },
  };
}

/** Newer models take neither a limit nor a temperature, and the refusal names it. */
function adapt(body: CompletionRequest, status: number, reason: string): CompletionRequest | null {
  const named = (['max_tokens', 'temperature'] as const).find(
    (key) => body[key] !== undefined && status === 400 && reason.includes(key),
  );
  if (named) return { ...body, [named]: undefined };
  const hasSchema = body.response_format !== undefined;
  return hasSchema && isSchemaRefusal(status) ? { ...body, response_format: undefined } : null;
}

function read(url: string, body: string) {
  const { success, data } = Completion.safeParse(parseObject(body));
  if (!success) {
    if (!parseObject(body)?.error) throw notAChat(url, body);
    throw failure('llm-failed', `openai: ${reasonIn(body)}`);
  }
  const { choices, model, usage } = data;
  const { content } = choices[0].message;
  const parts = typeof content === 'string' ? [{ type: 'text', text: content }] : (content ?? []);
  return {
    text: parts.map(({ type, text }) => (type === 'text' ? (text ?? '') : '')).join(''),
    ...(model && { modelUsed: model }),
    inputTokens: usage?.prompt_tokens ?? undefined,
    outputTokens: usage?.completion_tokens ?? undefined,
  };
}
