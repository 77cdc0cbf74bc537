import { can } from '../../shared/editions';
import { failure } from '../../shared/failures';
import type { ChatRequest, ChatResult, WorkerLlmConfig } from './contracts';
import { mockProvider } from './mock';
import { ollamaProvider } from './ollama';
import { openAIProvider } from './openai';
import { orbeloCloudProvider } from './orbeloCloud';

export interface ChatProvider {
  name: string;
  /** `onDelta` hears the text piece by piece, from providers that send it so. */
  chat(
    request: ChatRequest,
    onDelta: (delta: string) => void,
    signal?: AbortSignal,
  ): Promise<ChatResult>;
}

/** Fails when the configuration lacks what its provider needs. */
export function buildProvider(config: WorkerLlmConfig): ChatProvider {
  switch (config.provider) {
    case 'openai':
      return openAIProvider(config);
    case 'ollama':
      return ollamaProvider(config);
    case 'orbelo-cloud':
      if (!can('cloudAi')) {
        throw failure('no-llm');
      }
      return orbeloCloudProvider(config);
    case 'mock':
      return mockProvider;
  }
}

/** Stands in for a refused configuration, so that every chat says what is wrong with it. */
export function failedProvider(reason: string): ChatProvider {
  return {
    name: 'failed',
    async chat() {
      throw new Error(reason);
    },
  };
}
