import { platform } from '../../platform';
import { startThread, type Thread } from '../core/threads';
import { sessionsRoot, userDataFile } from '../store/foundations';
import type { IndexPlace } from './thread/database';
import type { IndexRequests } from './thread/index';

/**
 * Asks the thread that holds the search index: a common word among a million keeps SQLite busy for a
 * third of a second, and nothing else could go on meanwhile. The thread starts with the first request,
 * and again after it has ended by itself. Orbelo may end at any moment: SQLite keeps the file whole.
 */
export function askIndex<N extends keyof IndexRequests>(
  name: N,
  ...args: Parameters<IndexRequests[N]>
): Promise<Awaited<ReturnType<IndexRequests[N]>>> {
  thread ??= startIndexThread();
  return thread.ask(name, ...args);
}

let thread: Thread<IndexRequests> | null = null;

function startIndexThread(): Thread<IndexRequests> {
  const workerData: IndexPlace = {
    databasePath: userDataFile('index.sqlite'),
    sessionsRoot: sessionsRoot(),
    resourcesPath: platform.app.resourcesPath(),
  };
  return startThread('search-index.js', {
    workerData,
    onEnd: () => {
      thread = null;
    },
  });
}
