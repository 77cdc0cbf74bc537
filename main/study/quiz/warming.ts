let last: Promise<unknown> = Promise.resolve();

/**
 * For questions that nobody waits for yet. They are written one batch at a time, so that what the user
 * asks of the model meanwhile has to wait for one at most.
 */
export function inBackground<T>(batch: () => Promise<T>): Promise<T> {
  const result = last.then(batch);
  last = result.catch(() => {});
  return result;
}
