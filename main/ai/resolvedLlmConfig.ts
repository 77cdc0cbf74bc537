import { platform } from '../../platform';
import { BUILD } from '../../shared/build';
import { can } from '../../shared/editions';
import { messageOf } from '../../shared/messageOf';
import { accountToken } from '../core/accountToken';
import { getSettings } from '../core/settings';
import type { WorkerLlmConfig } from '../worker-ai/contracts';

const cloudEndpoint = process.env.ORBELO_AI_API || BUILD.services.ai;

/** What the AI worker works with: the stored choice, with its secrets in the clear. */
export async function resolveLlmConfig(): Promise<WorkerLlmConfig> {
  const { llm } = await getSettings();
  if (!llm) return configFromEnvironment();
  switch (llm.provider) {
    case 'mock':
      return { provider: 'mock' };
    case 'openai':
      return withoutEmpty({
        provider: 'openai',
        openaiApiKey: llm.openaiApiKeyEncrypted && decryptKey(llm.openaiApiKeyEncrypted),
        openaiBaseUrl: llm.openaiBaseUrl,
        openaiModel: llm.openaiModel,
      });
    case 'ollama':
      return withoutEmpty({
        provider: 'ollama',
        ollamaUrl: llm.ollamaUrl,
        ollamaModel: llm.ollamaModel,
        ollamaThinking: llm.ollamaThinking,
      });
    case 'orbelo-cloud':
      if (!can('cloudAi')) return { provider: 'mock' };
      return withoutEmpty({
        provider: 'orbelo-cloud',
        cloudEndpoint,
        cloudToken: await accountToken(),
      });
  }
}

/** Settings from before a model could be chosen in them. */
function configFromEnvironment(): WorkerLlmConfig {
  const { OPENAI_API_KEY, OPENAI_BASE_URL, OPENAI_MODEL, OLLAMA_URL, OLLAMA_MODEL } = process.env;
  if (OPENAI_API_KEY) {
    return withoutEmpty({
      provider: 'openai',
      openaiApiKey: OPENAI_API_KEY,
      openaiBaseUrl: OPENAI_BASE_URL,
      openaiModel: OPENAI_MODEL,
    });
  }
  if (OLLAMA_URL) {
    return withoutEmpty({
      provider: 'ollama',
      ollamaUrl: OLLAMA_URL,
      ollamaModel: OLLAMA_MODEL,
    });
  }
  return { provider: 'mock' };
}

function decryptKey(encrypted: string): string | undefined {
  try {
    return platform.secureStorage.decrypt(Buffer.from(encrypted, 'base64'));
  } catch (error) {
    console.error('[settings] failed to decrypt openai key:', messageOf(error));
    return undefined;
  }
}

function withoutEmpty(config: WorkerLlmConfig): WorkerLlmConfig {
  return Object.fromEntries(Object.entries(config).filter(([, value]) => value)) as WorkerLlmConfig;
}
