import { BUILD, isUnreachableAddress } from '../../shared/build';
import type { CloudTask, WorkerLlmConfig } from './contracts';
import { postJson } from './http';
import type { ChatProvider } from './provider';

interface Run {
  ok?: boolean;
  error?: string;
  text?: string;
  modelUsed?: string;
  inputTokens?: number;
  outputTokens?: number;
}

/** The maker's hosted service. It renders prompts of its own, so those of this program aren't sent. */
export function orbeloCloudProvider(config: WorkerLlmConfig): ChatProvider {
  const endpoint = (config.cloudEndpoint || BUILD.services.ai).replace(/\/$/, '');
  const token = config.cloudToken;
  if (!token) throw new Error('Orbelo Cloud is selected, but you are not signed in to an account.');
  return {
    name: 'orbelo-cloud',
    async chat({ cloud, maxOutputTokens, temperature }) {
      if (!cloud) {
        throw new Error(
          'This action runs a custom prompt that Orbelo Cloud can’t process. Switch to a local model (Ollama) or your own API key for it.',
        );
      }
      if (isUnreachableAddress(endpoint)) throw new Error('Orbelo Cloud can’t be reached.');
      const body = { token, taskId: cloud.taskId, vars: cloud.vars, maxOutputTokens, temperature };
      const answer = await postJson(`${endpoint}/v1/ai/run`, body);
      const run = (await answer.json().catch(() => ({}))) as Run;
      if (!answer.ok || run.ok !== true) throw refusal(run.error, answer.status, cloud);
      return {
        text: run.text ?? '',
        providerName: 'orbelo-cloud',
        modelUsed: run.modelUsed ?? 'orbelo-cloud',
        inputTokens: run.inputTokens,
        outputTokens: run.outputTokens,
      };
    },
  };
}

function refusal(code: string | undefined, status: number, { taskId }: CloudTask): Error {
  switch (code) {
    case 'unsupported_lens':
      return new Error(
        `Orbelo Cloud doesn’t support this prompt (${taskId}). Use a local model or your own API key for it.`,
      );
    case 'invalid_token':
      return new Error('Orbelo Cloud did not accept your account. Sign in again.');
    case 'quota_exceeded':
      return new Error('You’ve reached this month’s Orbelo Cloud usage limit.');
    case 'rate_limited':
      return new Error('Too many Orbelo Cloud requests right now — try again in a moment.');
    case 'transcript_too_large':
      return new Error('This transcript is too large for Orbelo Cloud — try a shorter recording.');
    default:
      return new Error(`Orbelo Cloud error (${code ? `${status}: ${code}` : status}).`);
  }
}
