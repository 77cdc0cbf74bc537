import { failure } from '../../shared/failures';
import type { ChatRequest, WorkerLlmConfig } from './contracts';
import { jsonLines, postJson, refusal } from './http';
import type { ChatProvider } from './provider';

const DEFAULT_OUTPUT_TOKENS = 1024;
const MIN_CONTEXT = 16_384;
const MAX_CONTEXT = 131_072;

/** Talks to an Ollama server, which streams its answer. */
export function ollamaProvider(config: WorkerLlmConfig): ChatProvider {
  const baseUrl = (config.ollamaUrl || 'http://127.0.0.1:11434').replace(/\/$/, '');
  return {
    name: 'ollama',
    async chat(request, onDelta) {
      const model = request.model ?? (config.ollamaModel || 'llama3.1:8b');
      const body = chatBody(request, model, config.ollamaThinking ?? false);
      const answer = await postChat(`${baseUrl}/api/chat`, body);
      if (!answer.body) throw failure('llm-failed', 'ollama: response had no body');

      let text = '';
      let modelUsed = model;
      let inputTokens: number | undefined;
      let outputTokens: number | undefined;
      for await (const line of jsonLines(answer.body)) {
        if (line.error) throw failure('llm-failed', `ollama: ${textOf(line.error)}`);
        const { content } = (line.message ?? {}) as { content?: unknown };
        if (typeof content === 'string' && content) {
          text += content;
          onDelta(content);
        }
        if (typeof line.model === 'string') modelUsed = line.model;
        if (!line.done) continue;
        inputTokens = tokenCount(line.prompt_eval_count);
        outputTokens = tokenCount(line.eval_count);
      }
      return { text, providerName: 'ollama', modelUsed, inputTokens, outputTokens };
    },
  };
}

interface ChatBody {
  model: string;
  messages: { role: string; content: string }[];
  stream: true;
  think?: boolean;
  options: Record<string, number | undefined> & { num_ctx: number };
}

function chatBody(request: ChatRequest, model: string, think: boolean): ChatBody {
  const messages = [
    ...(request.system ? [{ role: 'system', content: request.system }] : []),
    ...request.messages,
  ];
  const characters = messages.reduce((sum, { content }) => sum + content.length, 0);
  const profile = samplingProfile(model);
  return {
    model,
    messages,
    stream: true,
    think,
    options: {
      num_ctx: contextSize(characters, request.maxOutputTokens),
      ...profile,
      temperature: request.temperature ?? profile?.temperature,
      num_predict: request.maxOutputTokens,
    },
  };
}

/** Asks once more, differently, when the server says what it can't take. */
async function postChat(url: string, body: ChatBody) {
  const answer = await postJson(url, body);
  if (answer.ok) return answer;
  const reason = await reasonOf(answer);
  const corrected = answer.status === 400 && correctedBody(body, reason);
  if (!corrected) throw refusal(answer.status, `ollama ${answer.status}: ${reason}`);
  const second = await postJson(url, corrected);
  if (second.ok) return second;
  throw refusal(second.status, `ollama ${second.status}: ${await reasonOf(second)}`);
}

function correctedBody(body: ChatBody, reason: string): ChatBody | null {
  if (/context/i.test(reason) && body.options.num_ctx < MAX_CONTEXT) {
    return { ...body, options: { ...body.options, num_ctx: MAX_CONTEXT } };
  }
  return /think/i.test(reason) ? { ...body, think: undefined } : null;
}

async function reasonOf(answer: { text(): Promise<string> }): Promise<string> {
  const text = await answer.text().catch(() => '<unreadable>');
  return text.slice(0, 500) || '<no body>';
}

/**
 * A server cuts a prompt that is longer than its context without a word, so this errs on the large
 * side: a token for two characters, the answer, a quarter more, in steps of 4096.
 */
export function contextSize(characters: number, outputTokens = DEFAULT_OUTPUT_TOKENS): number {
  const tokens = Math.ceil((Math.ceil(characters / 2) + outputTokens) * 1.25);
  return Math.min(MAX_CONTEXT, Math.max(MIN_CONTEXT, Math.ceil(tokens / 4096) * 4096));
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

function textOf(error: unknown): string {
  return typeof error === 'string' ? error : JSON.stringify(error);
}

function tokenCount(value: unknown): number | undefined {
  return typeof value === 'number' ? value : undefined;
}
