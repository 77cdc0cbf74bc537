import { aiWorker } from '../../ai/worker';
import { registerHandler } from '../../core/ipc';

export function registerAIHandlers(): void {
  registerHandler('ai:ping', () => aiWorker.call('worker:ping', {}));
  registerHandler('ai:echo', (input) => aiWorker.call('worker:echo', input));
  registerHandler('ai:chat', (input) => aiWorker.call('worker:llmChat', input));
}
