import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { type HelperProcess, platform } from '../../platform';
import { failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import {
  type WorkerInput,
  type WorkerKind,
  type WorkerLlmConfig,
  type WorkerOutput,
  WorkerPartial,
  WorkerResponse,
  workerContracts,
} from '../worker-ai/contracts';
import { ensureOllamaRunning } from './ollamaServer';
import { resolveLlmConfig } from './resolvedLlmConfig';
import { withLlmRetry } from './retry';

const RESTART_AFTER_MS = 500;

export interface CallOptions {
  timeoutMs?: number;
  /** Hears a chat's text piece by piece, when the model's server streams it. */
  onPartial?: (delta: string) => void;
}

interface Pending {
  resolve(result: unknown): void;
  reject(error: Error): void;
  onPartial?: (delta: string) => void;
}

interface RunningWorker {
  process: HelperProcess;
  pending: Map<string, Pending>;
}

/**
 * The main process's end of the AI worker, through which every language-model request goes. It
 * starts the worker again when it ends by itself, and gives it the configuration anew.
 */
export class AIWorker {
  #running: RunningWorker | null = null;
  #restart: NodeJS.Timeout | undefined;
  #llmConfig: WorkerLlmConfig | null = null;
  /** Settles with the last chat in line. A local model answers one at a time. */
  #lastChat: Promise<unknown> = Promise.resolve();

  start(): void {
    this.#worker();
  }

  /** Ends the worker for good; only a later call would start it again. */
  stop(): void {
    clearTimeout(this.#restart);
    const worker = this.#running;
    this.#running = null;
    worker?.process.kill();
  }

  /** Kept for every later start of the worker. Doesn't wait until this one has taken it. */
  applyLlmConfig(config: WorkerLlmConfig): void {
    this.#llmConfig = config;
    if (this.#running) this.#configure(this.#running);
  }

  /** For work that changes something before it asks the model. */
  assertModelConfigured(): void {
    if (!this.#llmConfig || this.#llmConfig.provider === 'mock') throw failure('no-llm');
  }

  async call<K extends WorkerKind>(
    kind: K,
    input: WorkerInput<K>,
    options: CallOptions = {},
  ): Promise<WorkerOutput<K>> {
    workerContracts[kind].input.parse(input);
    const send = () => this.#send(this.#worker(), kind, input, options);
    if (kind !== 'worker:llmChat') return send();
    await this.#prepareChat();
    return this.#inLine(() => withLlmRetry(send));
  }

  /** Makes sure that a local model's server runs, and that the worker knows its address. */
  async #prepareChat(): Promise<void> {
    this.assertModelConfigured();
    if (lacksSecret(this.#llmConfig!)) {
      // A keyring that was locked at start-up may be open by now.
      const found = await resolveLlmConfig();
      if (!lacksSecret(found)) {
        this.applyLlmConfig(found);
        return this.#prepareChat();
      }
    }
    const config = this.#llmConfig!;
    if (config.provider !== 'ollama') return;
    const server = await ensureOllamaRunning(config.ollamaUrl).catch((error) => ({
      reachable: false,
      baseUrl: '',
      error: messageOf(error),
    }));
    // Another configuration has come meanwhile, and must not be undone.
    if (this.#llmConfig !== config) return this.#prepareChat();
    if (!server.reachable) throw new Error(server.error);
    if (server.baseUrl === config.ollamaUrl) return;
    this.#llmConfig = { ...config, ollamaUrl: server.baseUrl };
    await this.#send(this.#worker(), 'worker:configureLlm', this.#llmConfig);
  }

  #inLine<T>(chat: () => Promise<T>): Promise<T> {
    const result = this.#lastChat.then(chat);
    this.#lastChat = result.catch(() => {});
    return result;
  }

  #worker(): RunningWorker {
    if (this.#running) return this.#running;
    const script = join(platform.app.appPath(), 'dist', 'main', 'worker-ai.js');
    const worker: RunningWorker = {
      process: platform.startHelperProcess(script, 'orbelo-ai-worker'),
      pending: new Map(),
    };
    worker.process.on('message', (message) => receive(worker, message));
    worker.process.on('exit', (code) => this.#ended(worker, code));
    this.#running = worker;
    this.#configure(worker);
    return worker;
  }

  #ended(worker: RunningWorker, code: number | null): void {
    for (const { reject } of worker.pending.values()) {
      reject(failure('llm-failed', `worker exited (code=${code})`));
    }
    worker.pending.clear();
    // One that was stopped, or replaced since, is nobody's loss.
    if (this.#running !== worker) return;
    this.#running = null;
    this.#restart = setTimeout(() => this.start(), RESTART_AFTER_MS);
  }

  #configure(worker: RunningWorker): void {
    if (!this.#llmConfig) return;
    this.#send(worker, 'worker:configureLlm', this.#llmConfig).catch((error) =>
      console.error(`[worker] configureLlm failed: ${error}`),
    );
  }

  async #send<K extends WorkerKind>(
    worker: RunningWorker,
    kind: K,
    payload: WorkerInput<K>,
    { timeoutMs = defaultTimeoutFor(kind), onPartial }: CallOptions = {},
  ): Promise<WorkerOutput<K>> {
    const id = randomUUID();
    let timer: NodeJS.Timeout | undefined;
    const answer = new Promise<unknown>((resolve, reject) => {
      worker.pending.set(id, { resolve, reject, onPartial });
      timer = setTimeout(
        () => reject(failure('llm-slow', `worker call timed out after ${timeoutMs}ms: ${kind}`)),
        timeoutMs,
      );
      worker.process.postMessage({ id, kind, payload });
    });
    try {
      return workerContracts[kind].output.parse(await answer) as WorkerOutput<K>;
    } finally {
      clearTimeout(timer);
      worker.pending.delete(id);
    }
  }
}

/** The worker starts with the program, not with this module. */
export const aiWorker = new AIWorker();

export function defaultTimeoutFor(kind: WorkerKind): number {
  return kind === 'worker:llmChat' ? 15 * 60_000 : 30_000;
}

function lacksSecret({ provider, openaiApiKey, cloudToken }: WorkerLlmConfig): boolean {
  return (provider === 'openai' && !openaiApiKey) || (provider === 'orbelo-cloud' && !cloudToken);
}

/** An answer that nobody waits for any more is dropped. */
function receive(worker: RunningWorker, message: unknown): void {
  const partial = WorkerPartial.safeParse(message);
  if (partial.success) {
    worker.pending.get(partial.data.id)?.onPartial?.(partial.data.delta);
    return;
  }
  const response = WorkerResponse.safeParse(message);
  if (!response.success) return;
  const pending = worker.pending.get(response.data.id);
  if (response.data.ok) pending?.resolve(response.data.result);
  else pending?.reject(new Error(response.data.error));
}
