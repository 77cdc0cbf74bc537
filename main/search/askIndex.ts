import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { platform } from '../../platform';
import { sessionsRoot, userDataFile } from '../store/foundations';
import type { IndexPlace } from './thread/database';
import type { Answer, Answered, Asked, IndexRequests } from './thread/index';

/**
 * Asks the thread that holds the search index: a common word among a million keeps SQLite busy for a
 * third of a second, and nothing else could go on meanwhile. The thread starts with the first request,
 * and again after it has ended by itself.
 */
export function askIndex<N extends keyof IndexRequests>(
  name: N,
  ...args: Parameters<IndexRequests[N]>
): Promise<ReturnType<IndexRequests[N]>> {
  thread ??= startThread();
  return thread.ask(name, args) as Promise<ReturnType<IndexRequests[N]>>;
}

interface IndexThread {
  ask(name: Asked['name'], args: unknown[]): Promise<unknown>;
}

let thread: IndexThread | null = null;

function startThread(): IndexThread {
  const workerData: IndexPlace = {
    databasePath: userDataFile('index.sqlite'),
    sessionsRoot: sessionsRoot(),
    resourcesPath: platform.app.resourcesPath(),
  };
  const script = join(platform.app.appPath(), 'dist', 'main', 'search-index.js');
  const worker = new Worker(script, { workerData });
  // Orbelo may end at any moment: SQLite keeps the file whole.
  worker.unref();

  const waiting = new Map<number, (answer: Answer) => void>();
  let asked = 0;
  let end = 'search index: its thread ended';
  worker.on('message', ({ number, answer }: Answered) => {
    waiting.get(number)!(answer);
    waiting.delete(number);
  });
  worker.on('error', (error) => {
    end = `search index: ${error.message}`;
  });
  worker.on('exit', () => {
    thread = null;
    for (const settle of waiting.values()) settle({ error: end });
  });
  return {
    ask: (name, args) =>
      new Promise((resolve, reject) => {
        const number = asked++;
        waiting.set(number, (answer) =>
          'error' in answer ? reject(new Error(answer.error)) : resolve(answer.value),
        );
        worker.postMessage({ number, name, args } satisfies Asked);
      }),
  };
}
