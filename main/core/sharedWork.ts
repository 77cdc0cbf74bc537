// How much work at once leaves the main process free to answer a window.

/**
 * Results in the order of the items, with at most `atMost` of them under way. Other requests get
 * through in between, also when no item has to wait for anything.
 */
export async function mapInParallel<T, R>(
  items: readonly T[],
  atMost: number,
  work: (item: T) => Promise<R>,
): Promise<R[]> {
  const results = new Array<R>(items.length);
  let next = 0;
  const worker = async () => {
    while (next < items.length) {
      await breathe();
      if (next === items.length) return;
      const index = next++;
      results[index] = await work(items[index]!);
    }
  };
  await Promise.all(Array.from({ length: Math.min(atMost, items.length) }, worker));
  return results;
}

const LONGEST_TURN_MS = 8;
let turn: { startedMs: number; over: Promise<void> } | null = null;

/**
 * Awaited once a round in long loops. All such loops together hold up other requests for a few
 * milliseconds, then wait until the event loop has been round.
 */
export function breathe(): Promise<void> | undefined {
  turn ??= { startedMs: performance.now(), over: nextTurn() };
  return performance.now() - turn.startedMs < LONGEST_TURN_MS ? undefined : turn.over;
}

function nextTurn(): Promise<void> {
  return new Promise((resolve) => {
    setImmediate(() => {
      turn = null;
      resolve();
    });
  });
}

const runs = new Map<string, { running: Promise<unknown>; next?: Promise<unknown> }>();

/**
 * Runs the task at once when none runs for the key. Calls that come during a run share one further
 * run after it, so every answer is newer than its call and a burst costs two runs.
 */
export function joinNext<T>(key: string, task: () => Promise<T>): Promise<T> {
  const run = runs.get(key);
  if (!run) return startRun(key, task);
  run.next ??= run.running.then(ignore, ignore).then(() => startRun(key, task));
  return run.next as Promise<T>;
}

function startRun<T>(key: string, task: () => Promise<T>): Promise<T> {
  const running = task();
  const run: { running: Promise<unknown>; next?: Promise<unknown> } = { running };
  runs.set(key, run);
  running.then(ignore, ignore).then(() => {
    if (runs.get(key) === run && !run.next) runs.delete(key);
  });
  return running;
}

function ignore(): void {}
