import { BUILD, isUnreachableAddress } from '../../shared/build';
import { type FailureCode, failure } from '../../shared/failures';
import type { CloudTask, WorkerLlmConfig } from './contracts';
import { parseObject, postJson, refusal, textOf } from './http';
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
  if (!token) throw failure('cloud-account');
  return {
    name: 'orbelo-cloud',
    async chat({ cloud, maxOutputTokens, temperature }, _, signal) {
      if (!cloud) {
        throw failure('cloud-unsupported');
      }
      if (isUnreachableAddress(endpoint)) throw failure('llm-unreachable', endpoint);
      const body = { token, taskId: cloud.taskId, vars: cloud.vars, maxOutputTokens, temperature };
      const answer = await postJson(`${endpoint}/v1/ai/run`, body, { signal });
      const run: Run = parseObject(await textOf(answer)) ?? {};
      if (!answer.ok || run.ok !== true) throw refused(run.error, answer.status, cloud);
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

/** The service's own codes. */
const REFUSALS: Record<string, FailureCode> = {
  unsupported_lens: 'cloud-unsupported',
  invalid_token: 'cloud-account',
  quota_exceeded: 'cloud-limit',
  rate_limited: 'llm-busy',
  transcript_too_large: 'cloud-too-long',
};

function refused(error: string | undefined, status: number, { taskId }: CloudTask): Error {
  const words = `Orbelo Cloud ${status}: ${error ?? 'no reason given'} (${taskId})`;
  const code = error && REFUSALS[error];
  return code ? failure(code, words) : refusal(status, words);
}
