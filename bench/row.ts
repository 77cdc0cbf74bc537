/** One line of the table that `npm run bench` prints. */
export interface BenchRow {
  name: string;
  /** With its unit: "0.4 ms". */
  value: string;
  note?: string;
}

/** Other requests wait for as long as the event loop is held up, so that counts as much as the time. */
export async function measure(name: string, run: () => Promise<unknown>): Promise<BenchRow> {
  let running = true;
  let longestMs = 0;
  const watch = (async () => {
    let before = performance.now();
    while (running) {
      await new Promise(setImmediate);
      const now = performance.now();
      longestMs = Math.max(longestMs, now - before);
      before = now;
    }
  })();
  const start = performance.now();
  await run();
  const totalMs = performance.now() - start;
  running = false;
  await watch;
  return {
    name,
    value: `${totalMs.toFixed(0)} ms`,
    note: `others waited ${longestMs.toFixed(0)} ms at most (limit 50 ms)`,
  };
}

/** What that share of the values stays within. */
export function percentile(values: number[], share: number): string {
  const sorted = values.toSorted((a, b) => a - b);
  return (sorted[Math.ceil(sorted.length * share) - 1] ?? 0).toFixed(1);
}
