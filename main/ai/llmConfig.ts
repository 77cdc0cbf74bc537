import { platform } from '../../platform';
import { isUnreachableAddress } from '../../shared/build';
import type { ChannelReply } from '../../shared/contracts';
import { failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import type { LlmConfig, Settings } from '../../shared/settings';
import { accountToken } from '../core/accountToken';
import { getSettings, updateSettings } from '../core/settings';
import type { WorkerLlmConfig } from '../worker-ai/contracts';
import { parseObject, postJson, refusal, textOf } from '../worker-ai/http';
import { resolveLlmConfig } from './resolvedLlmConfig';
import { aiWorker } from './worker';

/** Comes after every change of the configuration. Doesn't wait until the worker has taken it. */
export async function pushLlmConfigToWorker(): Promise<void> {
  aiWorker.applyLlmConfig(await resolveLlmConfig());
}

// ---- The stored choice

type ConfigView = ChannelReply<'llm:getConfig'>;

/** What a window may know of it. */
export function getLlmConfigView({
  llm,
}: Settings): Omit<ConfigView, 'cloudTokenPresent' | 'secureStorageAvailable'> {
  return {
    provider: llm?.provider ?? 'ollama',
    openaiKeySet: Boolean(llm?.openaiApiKeyEncrypted),
    openaiBaseUrl: llm?.openaiBaseUrl || undefined,
    openaiModel: llm?.openaiModel || undefined,
    ollamaUrl: llm?.ollamaUrl || undefined,
    ollamaModel: llm?.ollamaModel || undefined,
    ollamaThinking: llm?.ollamaThinking || undefined,
  };
}

export async function llmConfigForWindow(): Promise<ConfigView> {
  return {
    ...getLlmConfigView(await getSettings()),
    cloudTokenPresent: Boolean(await accountToken()),
    secureStorageAvailable: platform.secureStorage.isAvailable(),
  };
}

type Text = string | null | undefined;

export interface LlmConfigChanges {
  provider: LlmConfig['provider'];
  openaiApiKey?: Text;
  openaiBaseUrl?: Text;
  openaiModel?: Text;
  ollamaUrl?: Text;
  ollamaModel?: Text;
  ollamaThinking?: boolean | null;
}

/** An absent or empty text keeps what is stored, null removes it. */
export async function setLlmConfig(changes: LlmConfigChanges): Promise<Settings> {
  const { openaiApiKey } = changes;
  if (openaiApiKey && !(await platform.secureStorage.unlock())) throw failure('keyring-closed');
  return updateSettings((settings) => {
    const llm: LlmConfig = { ...settings.llm, provider: changes.provider };
    setOrClear(
      llm,
      'openaiApiKeyEncrypted',
      openaiApiKey && platform.secureStorage.encrypt(openaiApiKey).toString('base64'),
    );
    setOrClear(llm, 'openaiBaseUrl', changes.openaiBaseUrl);
    setOrClear(llm, 'openaiModel', changes.openaiModel);
    setOrClear(llm, 'ollamaUrl', changes.ollamaUrl);
    setOrClear(llm, 'ollamaModel', changes.ollamaModel);
    if (changes.ollamaThinking !== undefined) {
      llm.ollamaThinking = changes.ollamaThinking || undefined;
    }
    return { ...settings, llm };
  });
}

function setOrClear(
  llm: LlmConfig,
  key: Exclude<keyof LlmConfig, 'provider' | 'ollamaThinking'>,
  value: Text,
): void {
  if (value === null) delete llm[key];
  else if (value) llm[key] = value;
}

// ---- Trying it out

/** A large model takes a while to load. */
const TRIAL_TIMEOUT_MS = 120_000;

/** Never fails: whatever goes wrong is the answer. */
export async function testLlm(): Promise<ChannelReply<'llm:test'>> {
  try {
    const config = await resolveLlmConfig();
    if (config.provider === 'orbelo-cloud') return await testCloud(config);
    const { providerName, modelUsed, text } = await aiWorker.call(
      'worker:llmChat',
      {
        messages: [{ role: 'user', content: 'Say "ok" in one word.' }],
        maxOutputTokens: 16,
        temperature: 0,
      },
      { isTrial: true, timeoutMs: TRIAL_TIMEOUT_MS },
    );
    return { ok: true, providerName, modelUsed, sample: text.slice(0, 200) };
  } catch (error) {
    return { ok: false, error: messageOf(error) };
  }
}

async function testCloud({
  cloudEndpoint = '',
  cloudToken: token,
}: WorkerLlmConfig): Promise<ChannelReply<'llm:test'>> {
  if (!token) return { ok: false, error: failure('cloud-account').message };
  if (isUnreachableAddress(cloudEndpoint)) {
    return { ok: false, error: failure('llm-unreachable', cloudEndpoint).message };
  }
  const answer = await postJson(`${cloudEndpoint.replace(/\/$/, '')}/v1/ai/usage`, { token });
  const usage: { ok?: boolean; error?: string } = parseObject(await textOf(answer)) ?? {};
  if (!answer.ok || usage.ok !== true) {
    throw refusal(answer.status, `Orbelo Cloud: ${usage.error || answer.status}`);
  }
  return { ok: true, providerName: 'orbelo-cloud', modelUsed: 'hosted model' };
}
