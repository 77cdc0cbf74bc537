export interface Reader {
  /** Reads, or reads once more after the read that runs. Resolves when the newest answer is shown. */
  read(): Promise<void>;
  /** Whatever still comes is dropped. */
  stop(): void;
}

/**
 * Reads the same thing again and again, one read at a time, so that an older answer never takes the
 * place of a newer one. Changes during a read make one more, however many there were.
 */
export function createReader<T>(
  load: () => Promise<T>,
  show: (answer: T) => void,
  fail: (failure: unknown) => void = () => {},
): Reader {
  let isOutdated = false;
  let isStopped = false;
  let reading: Promise<void> | null = null;

  async function readUntilCurrent(): Promise<void> {
    while (isOutdated && !isStopped) {
      isOutdated = false;
      try {
        const answer = await load();
        if (!isStopped) show(answer);
      } catch (failure) {
        if (!isStopped) fail(failure);
      }
    }
    reading = null;
  }

  return {
    read() {
      isOutdated = true;
      reading ??= readUntilCurrent();
      return reading;
    },
    stop() {
      isStopped = true;
    },
  };
}
