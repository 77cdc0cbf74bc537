import { failure } from '../../shared/failures';
import type { WorkerLlmConfig } from './contracts';
import { postJson, refusal } from './http';
import type { ChatProvider } from './provider';

const PUBLIC_API = 'https://api.openai.com/v1';

interface Completion {
  choices?: { message?: { content?: string | null } }[];
  model?: string;
  usage?: { prompt_tokens?: number; completion_tokens?: number };
}

/** Talks to any endpoint that offers OpenAI's chat completions; the answer arrives whole. */
export function openAIProvider(config: WorkerLlmConfig): ChatProvider {
  const apiKey = config.openaiApiKey;
  if (!apiKey) throw failure('llm-refused', 'openai selected but no API key configured');
  const baseUrl = config.openaiBaseUrl?.trim().replace(/\/+$/, '') || PUBLIC_API;
  const defaultModel = config.openaiModel?.trim() || 'gpt-4o-mini';
  return {
    name: 'openai',
    async chat(request) {
      const model = request.model ?? defaultModel;
      const body = {
        model,
        max_tokens: request.maxOutputTokens ?? 1024,
        temperature: request.temperature ?? 0.3,
        messages: [
          ...(request.system ? [{ role: 'system', content: request.system }] : []),
          ...request.messages,
        ],
      };
      const completion = await complete(`${baseUrl}/chat/completions`, apiKey, body);
      return {
        text: completion.choices?.[0]?.message?.content ?? '',
        providerName: 'openai',
        modelUsed: completion.model ?? model,
        inputTokens: completion.usage?.prompt_tokens,
        outputTokens: completion.usage?.completion_tokens,
      };
    },
  };
}

async function complete(url: string, apiKey: string, body: object): Promise<Completion> {
  try {
    const answer = await postJson(url, body, { authorization: `Bearer ${apiKey}` });
    if (answer.ok) return (await answer.json()) as Completion;
    const reason = await answer.text().catch(() => '<unreadable>');
    throw refusal(answer.status, `openai ${answer.status}: ${reason.slice(0, 500)}`);
  } catch (error) {
    // Servers quote a key they refuse, and the HTTP client one that it can't send.
    throw new Error((error as Error).message.replaceAll(apiKey, '<API key>'));
  }
}
