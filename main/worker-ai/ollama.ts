import { failure } from '../../shared/failures';
import type { ChatRequest, WorkerLlmConfig } from './contracts';
import { isSchemaRefusal, linesOf, notAChat, parseObject, postAdapted, reasonIn } from './http';
import type { ChatProvider } from './provider';

const DEFAULT_OUTPUT_TOKENS = 1024;
/** What a model may think before its answer, where that is switched on. */
const THINKING_TOKENS = 8192;
const MIN_CONTEXT = 16_384;
const MAX_CONTEXT = 131_072;

/** Talks to an Ollama server, which streams its answer. */
export function ollamaProvider(config: WorkerLlmConfig): ChatProvider {
  const baseUrl = (config.ollamaUrl || 'http://127.0.0.1:11434').replace(/\/$/, '');
  const refused = new Set<keyof ChatBody>();
  return {
    name: 'ollama',
    async chat(request, onDelta, signal) {
      const model = request.model ?? (config.ollamaModel || 'llama3.1:8b');
      const body = chatBody(request, model, config.ollamaThinking ?? false);
      const url = `${baseUrl}/api/chat`;
      const answer = await postAdapted('ollama', url, body, { refused, adapt, signal });

      let text = '';
      let modelUsed = model;
      let inputTokens: number | undefined;
      let outputTokens: number | undefined;
      let isChat = false;
      let other = '';
      for await (const line of linesOf(answer)) {
        const { error, message, model: named, done, ...counts } = parseObject(line) ?? {};
        if (error) throw failure('llm-failed', `ollama: ${reasonIn(line)}`);
        isChat ||= Boolean(message || done);
        if (!isChat && other.length < 500) other += `${line}\n`;
        const { content } = (message ?? {}) as { content?: unknown };
        if (typeof content === 'string' && content) {
          text += content;
          onDelta(content);
        }
        if (typeof named === 'string') modelUsed = named;
        if (!done) continue;
        inputTokens = tokenCount(counts.prompt_eval_count);
        outputTokens = tokenCount(counts.eval_count);
      }
      if (!isChat) throw notAChat(url, other);
      return { text, providerName: 'ollama', modelUsed, inputTokens, outputTokens };
    },
  };
}

interface ChatBody {
  model: string;
  messages: { role: string; content: string }[];
  stream: true;
  think?: boolean;
  /** JSON schema of the answer. */
  format?: object;
  options: Record<string, number | undefined> & { num_ctx: number };
}

function chatBody(request: ChatRequest, model: string, think: boolean): ChatBody {
  const messages = [
    ...(request.system ? [{ role: 'system', content: request.system }] : []),
    ...request.messages,
  ];
  const characters = messages.reduce((sum, { content }) => sum + content.length, 0);
  const profile = samplingProfile(model);
  const thinkingTokens = think ? THINKING_TOKENS : 0;
  const { maxOutputTokens } = request;
  return {
    model,
    messages,
    stream: true,
    think,
    format: request.schema,
    options: {
      num_ctx: contextSize(characters, (maxOutputTokens ?? DEFAULT_OUTPUT_TOKENS) + thinkingTokens),
      ...profile,
      temperature: request.temperature ?? profile?.temperature,
      num_predict: maxOutputTokens && maxOutputTokens + thinkingTokens,
    },
  };
}

/** What to send when the server says what it can't take. */
function adapt(body: ChatBody, status: number, reason: string): ChatBody | null {
  const { options } = body;
  if (status === 400 && /context/i.test(reason) && options.num_ctx < MAX_CONTEXT) {
    return { ...body, options: { ...options, num_ctx: MAX_CONTEXT } };
  }
  if (status === 400 && /think/i.test(reason) && body.think !== undefined) {
    return { ...body, think: undefined };
  }
  return body.format && isSchemaRefusal(status) ? { ...body, format: undefined } : null;
}

/**
 * A server cuts a prompt that is longer than its context without a word, so this errs on the large
 * side: a token for two characters, the answer, a quarter more. Few sizes, each twice the one before:
 * for another size the server loads the model anew.
 */
export function contextSize(characters: number, outputTokens: number): number {
  const tokens = (characters / 2 + outputTokens) * 1.25;
  let size = MIN_CONTEXT;
  while (size < tokens && size < MAX_CONTEXT) size *= 2;
  return size;
}

/** What the makers of a family of models advise. */
const SAMPLING_PROFILES = {
  qwen: { temperature: 0.3, top_p: 0.8, top_k: 20, min_p: 0, repeat_penalty: 1.1 },
  gemma: { temperature: 0.5, top_p: 0.95, top_k: 64, min_p: 0, repeat_penalty: 1.1 },
  granite: { temperature: 0, top_p: 1, top_k: 0, min_p: 0, repeat_penalty: 1.1 },
};

function samplingProfile(model: string) {
  const families = Object.entries(SAMPLING_PROFILES);
  return families.find(([family]) => model.toLowerCase().startsWith(family))?.[1];
}

function tokenCount(value: unknown): number | undefined {
  return typeof value === 'number' ? value : undefined;
}
