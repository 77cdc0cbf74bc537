import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { type HelperProcess, platform } from '../../platform';
import { failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import { onDeleted } from '../store/deletions';
import {
  type WorkerAbort,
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

/** What a chat is about. It ends when that is deleted. */
export interface Subject {
  sessionId: string;
  /** Absent: the session as a whole. */
  extractionId?: string;
}

export interface CallOptions {
  timeoutMs?: number;
  /**
   * Hears a chat's text piece by piece, when the model's server streams it. After a `restart` what
   * came before is void.
   */
  onPartial?: (delta: string, restart?: true) => void;
  about?: Subject;
  /** Doesn't wait for the chats in line: somebody wants to know whether the model answers at all. */
  isTrial?: boolean;
}

interface SendOptions extends Pick<CallOptions, 'timeoutMs' | 'onPartial'> {
  signal?: AbortSignal;
}

interface Pending extends Pick<CallOptions, 'onPartial'> {
  resolve(result: unknown): void;
  reject(error: Error): void;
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
  /** As it was applied; a local server's address may have been found since. */
  #appliedConfig = '';
  /** Aborted when another configuration comes. */
  #configuration = new AbortController();
  /** Each settles with the last in its line. A local model answers one chat at a time. */
  #lines = new Map<WorkerKind, Promise<unknown>>();
  #chats = new Set<{ about?: Subject; stop: AbortController }>();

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

  /**
   * Kept for every later start of the worker. Doesn't wait until this one has taken it. A chat that is
   * under way begins anew with the model that was chosen, since the old one may never answer.
   */
  applyLlmConfig(config: WorkerLlmConfig): void {
    const applied = JSON.stringify(config);
    if (applied === this.#appliedConfig) return;
    this.#appliedConfig = applied;
    this.#llmConfig = config;
    if (this.#running) this.#configure(this.#running);
    this.#configuration.abort(failure('cancelled', 'another language model was chosen'));
    this.#configuration = new AbortController();
  }

  /** Ends the chats about something that was deleted. */
  endChatsAbout({ sessionId, extractionId }: Subject): void {
    for (const { about, stop } of this.#chats) {
      const isMeant = extractionId === undefined || about?.extractionId === extractionId;
      if (about?.sessionId === sessionId && isMeant) {
        stop.abort(failure('cancelled', 'what the language model was reading was deleted'));
      }
    }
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
    const send = (more: SendOptions = {}) =>
      this.#send(this.#worker(), kind, input, { ...options, ...more });
    if (kind === 'worker:llmChat') return this.#chat(send, options);
    return kind === 'worker:transcribeWav' ? this.#inLine(kind, send) : send();
  }

  async #chat<T>(
    send: (options: SendOptions) => Promise<T>,
    { about, onPartial, isTrial }: CallOptions,
  ): Promise<T> {
    const chat = { about, stop: new AbortController() };
    let isHeard = false;
    const attempt = () => {
      if (isHeard) onPartial?.('', true);
      const signal = AbortSignal.any([chat.stop.signal, this.#configuration.signal]);
      signal.throwIfAborted();
      return send({
        signal,
        onPartial: (...heard) => {
          isHeard = true;
          onPartial?.(...heard);
        },
      });
    };
    const ask = async (): Promise<T> => {
      const config = await this.#prepareChat();
      try {
        return await withLlmRetry(attempt);
      } catch (error) {
        if (config === this.#llmConfig || chat.stop.signal.aborted) throw error;
        return ask();
      }
    };
    this.#chats.add(chat);
    try {
      // Also before its turn: a server that can't be reached is told at once.
      await this.#prepareChat();
      return await (isTrial ? ask() : this.#inLine('worker:llmChat', ask));
    } finally {
      this.#chats.delete(chat);
    }
  }

  /**
   * Makes sure that a local model's server runs, and that the worker knows its address. Answers the
   * configuration that the chat can go with.
   */
  async #prepareChat(): Promise<WorkerLlmConfig> {
    this.assertModelConfigured();
    if (lacksSecret(this.#llmConfig!)) {
      // A keyring that was locked at start-up may be open by now, or be opened for this.
      const isOpen = await platform.secureStorage.unlock();
      const found = await resolveLlmConfig();
      if (!lacksSecret(found)) {
        this.applyLlmConfig(found);
        return this.#prepareChat();
      }
      if (!isOpen && found.provider === 'openai') throw failure('keyring-closed');
    }
    const config = this.#llmConfig!;
    if (config.provider !== 'ollama') return config;
    const server = await ensureOllamaRunning(config.ollamaUrl).catch((error) => ({
      reachable: false,
      baseUrl: '',
      error: messageOf(error),
    }));
    // Another configuration has come meanwhile, and must not be undone.
    if (this.#llmConfig !== config) return this.#prepareChat();
    if (!server.reachable) throw new Error(server.error);
    if (server.baseUrl === config.ollamaUrl) return config;
    const found = { ...config, ollamaUrl: server.baseUrl };
    this.#llmConfig = found;
    await this.#send(this.#worker(), 'worker:configureLlm', found);
    return found;
  }

  #inLine<T>(kind: WorkerKind, task: () => Promise<T>): Promise<T> {
    const result = (this.#lines.get(kind) ?? Promise.resolve()).then(task);
    this.#lines.set(
      kind,
      result.catch(() => {}),
    );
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
    { timeoutMs = defaultTimeoutFor(kind), onPartial, signal }: SendOptions = {},
  ): Promise<WorkerOutput<K>> {
    const id = randomUUID();
    let timer: NodeJS.Timeout | undefined;
    let stop = () => {};
    const answer = new Promise<unknown>((resolve, reject) => {
      const giveUp = (reason: Error) => {
        worker.process.postMessage({ abort: id } satisfies WorkerAbort);
        reject(reason);
      };
      stop = () => giveUp(signal!.reason);
      signal?.addEventListener('abort', stop);
      timer = setTimeout(
        () => giveUp(failure('llm-slow', `no answer within ${timeoutMs} ms: ${kind}`)),
        timeoutMs,
      );
      worker.pending.set(id, { resolve, reject, onPartial });
      worker.process.postMessage({ id, kind, payload });
    });
    try {
      return workerContracts[kind].output.parse(await answer) as WorkerOutput<K>;
    } finally {
      clearTimeout(timer);
      signal?.removeEventListener('abort', stop);
      worker.pending.delete(id);
    }
  }
}

/** The worker starts with the program, not with this module. */
export const aiWorker = new AIWorker();

onDeleted('sessions', 'end of chats about it', (sessionId) =>
  aiWorker.endChatsAbout({ sessionId }),
);

export function defaultTimeoutFor(kind: WorkerKind): number {
  if (kind === 'worker:llmChat') return 15 * 60_000;
  return kind === 'worker:transcribeWav' ? 5 * 60_000 : 30_000;
}

function lacksSecret({ provider, openaiApiKey, cloudToken }: WorkerLlmConfig): boolean {
  return (provider === 'openai' && !openaiApiKey) || (provider === 'orbelo-cloud' && !cloudToken);
}

/** An answer that nobody waits for any more is dropped. */
function receive(worker: RunningWorker, message: unknown): void {
  const partial = WorkerPartial.safeParse(message);
  if (partial.success) {
    const { id, delta, restart } = partial.data;
    worker.pending.get(id)?.onPartial?.(delta, restart);
    return;
  }
  const response = WorkerResponse.safeParse(message);
  if (!response.success) return;
  const pending = worker.pending.get(response.data.id);
  if (response.data.ok) pending?.resolve(response.data.result);
  else pending?.reject(new Error(response.data.error));
}
