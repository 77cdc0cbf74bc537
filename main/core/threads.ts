import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { platform } from '../../platform';

type Requests = Record<string, (...args: never[]) => unknown>;

/** A thread of the main process, for work that would hold up everything else. */
export interface Thread<R extends Requests> {
  ask<N extends keyof R>(name: N, ...args: Parameters<R[N]>): Promise<Awaited<ReturnType<R[N]>>>;
  end(): Promise<void>;
}

export interface Asked {
  number: number;
  name: string;
  args: unknown[];
}

export type Answer = { value: unknown } | { error: string };

export interface Answered {
  number: number;
  answer: Answer;
}

/** Runs a script of `dist/main/`, which answers with `answerRequests`. */
export function startThread<R extends Requests>(
  script: string,
  { workerData, onEnd }: { workerData?: unknown; onEnd?: () => void } = {},
): Thread<R> {
  const worker = new Worker(join(platform.app.appPath(), 'dist', 'main', script), { workerData });
  // It is no reason for Orbelo to stay.
  worker.unref();

  const waiting = new Map<number, (answer: Answer) => void>();
  let asked = 0;
  let hasEnded = false;
  let end = `${script}: its thread ended`;
  worker.on('message', ({ number, answer }: Answered) => {
    waiting.get(number)!(answer);
    waiting.delete(number);
  });
  worker.on('error', (error) => {
    end = `${script}: ${error.message}`;
  });
  worker.on('exit', () => {
    hasEnded = true;
    onEnd?.();
    for (const settle of waiting.values()) settle({ error: end });
  });
  return {
    ask: (name, ...args) =>
      new Promise((resolve, reject) => {
        if (hasEnded) throw new Error(end);
        const number = asked++;
        waiting.set(number, (answer) =>
          'error' in answer ? reject(new Error(answer.error)) : resolve(answer.value as never),
        );
        worker.postMessage({ number, name: name as string, args } satisfies Asked);
      }),
    end: async () => void (await worker.terminate()),
  };
}
