import { failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import {
  type ChatRequest,
  type ChatResult,
  WorkerAbort,
  type WorkerInput,
  type WorkerKind,
  type WorkerLlmConfig,
  type WorkerOutput,
  type WorkerPartial,
  WorkerRequest,
  type WorkerResponse,
  workerContracts,
} from './contracts';
import { mockProvider } from './mock';
import { buildProvider, type ChatProvider, failedProvider } from './provider';
import { answerWithoutReasoning, withoutReasoning } from './reasoning';
import { transcribeWav } from './transcribeWav';

// The AI worker: a process of its own that talks to the language model.

const startedAt = Date.now();
let provider: ChatProvider;
use(mockProvider);

if (!process.send) process.exit(1); // started by hand: nobody would ask anything
process.on('message', async (message) => {
  const { success, data } = WorkerAbort.safeParse(message);
  if (success) running.get(data.abort)?.abort();
  else post(await answer(message));
});

/** The chats that a model is answering, and the sound that is being transcribed. */
const running = new Map<string, AbortController>();

type Handlers = {
  [K in WorkerKind]: (
    input: WorkerInput<K>,
    id: string,
  ) => WorkerOutput<K> | Promise<WorkerOutput<K>>;
};

const handlers: Handlers = {
  'worker:ping': () => ({ pid: process.pid, uptimeMs: Date.now() - startedAt }),
  'worker:echo': ({ text }) => ({ text, at: Date.now() }),
  // Without waiting for anything: the next message is served by the new provider already.
  'worker:configureLlm': (config) => ({ providerName: configure(config) }),
  'worker:llmChat': (request, id) => untilAborted(id, (signal) => chat(request, id, signal)),
  'worker:transcribeWav': (request, id) =>
    untilAborted(id, (signal) => transcribeWav(request, signal)),
};

async function untilAborted<T>(id: string, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const stop = new AbortController();
  running.set(id, stop);
  return work(stop.signal).finally(() => running.delete(id));
}

/** The one place where a model's text arrives: nobody behind it sees any reasoning. */
async function chat(request: ChatRequest, id: string, signal: AbortSignal): Promise<ChatResult> {
  const heard = answerWithoutReasoning((delta, restart) =>
    post({ partial: true, id, delta, restart }),
  );
  let length = 0;
  const hear = (delta: string) => {
    length += delta.length;
    assertEnds(length);
    heard.add(delta);
  };
  const result = await provider.chat(request, hear, signal);
  assertEnds(result.text.length);
  heard.end();
  return { ...result, text: withoutReasoning(result.text) };
}

/** Some models repeat themselves for ever. No request asks for a tenth of this. */
const LONGEST_ANSWER = 200_000;

function assertEnds(length: number): void {
  if (length > LONGEST_ANSWER) throw failure('llm-failed', 'the answer did not end');
}

/** Every request gets exactly one answer, after the pieces of text that belong to it. */
async function answer(message: unknown): Promise<WorkerResponse> {
  const request = WorkerRequest.safeParse(message);
  if (!request.success) return { id: 'unknown', ok: false, error: 'invalid request envelope' };
  const { id, kind, payload } = request.data;
  if (!isWorkerKind(kind)) return { id, ok: false, error: `unknown worker kind: ${kind}` };
  const input = workerContracts[kind].input.safeParse(payload);
  if (!input.success) {
    const { length } = input.error.issues;
    return { id, ok: false, error: `input validation failed: ${length} issue(s)` };
  }
  try {
    return { id, ok: true, result: await handlers[kind](input.data as never, id) };
  } catch (error) {
    return { id, ok: false, error: messageOf(error) };
  }
}

function isWorkerKind(kind: string): kind is WorkerKind {
  return Object.hasOwn(workerContracts, kind);
}

function configure(config: WorkerLlmConfig): string {
  try {
    use(buildProvider(config));
    return provider.name;
  } catch (error) {
    use(failedProvider((error as Error).message), ` (${config.provider} rejected)`);
    throw error;
  }
}

function use(next: ChatProvider, note = ''): void {
  provider = next;
  console.error(`[ai-worker] llm provider: ${next.name}${note}`);
}

function post(message: WorkerResponse | WorkerPartial): void {
  process.send?.(message);
}
