import type { ChannelInput, ChannelOutput } from '../../shared/contracts';
import { can } from '../../shared/editions';

export type LlmConfig = ChannelOutput<'llm:getConfig'>;

/** For the server on the user's computer. */
export const RECOMMENDED_MODEL = 'gemma4:latest';

/** As it stands in the fields. */
export interface ProviderChoice {
  provider: LlmConfig['provider'];
  /** Typed during this visit: a stored key never comes back. */
  openaiApiKey: string;
  openaiBaseUrl: string;
  openaiModel: string;
  ollamaUrl: string;
  ollamaModel: string;
  ollamaThinking: boolean;
}

export function providerChoice(config: LlmConfig): ProviderChoice {
  const { provider } = config;
  return {
    provider: provider === 'orbelo-cloud' && !can('cloudAi') ? 'ollama' : provider,
    openaiApiKey: '',
    openaiBaseUrl: config.openaiBaseUrl ?? '',
    openaiModel: config.openaiModel ?? '',
    ollamaUrl: config.ollamaUrl ?? '',
    ollamaModel: config.ollamaModel ?? '',
    ollamaThinking: config.ollamaThinking === true,
  };
}

/** An emptied field removes what is stored, so that its default counts again; an empty key keeps the stored one. */
export function toChanges({
  provider,
  openaiApiKey,
  ollamaThinking,
  ...fields
}: ProviderChoice): ChannelInput<'llm:setConfig'> {
  return {
    provider,
    ...(openaiApiKey.trim() && { openaiApiKey: openaiApiKey.trim() }),
    openaiBaseUrl: fields.openaiBaseUrl.trim() || null,
    openaiModel: fields.openaiModel.trim() || null,
    ollamaUrl: fields.ollamaUrl.trim() || null,
    ollamaModel: fields.ollamaModel.trim() || null,
    ollamaThinking,
  };
}
