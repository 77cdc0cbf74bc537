import { setTimeout as delay } from 'node:timers/promises';
import { messageOf } from '../../shared/messageOf';

const TRANSIENT_RE =
  /fetch failed|ECONNRESET|ECONNREFUSED|ETIMEDOUT|ENOTFOUND|socket hang up|UND_ERR_|network|temporarily unavailable|503|502|504/i;

/** Runs the operation again, after a growing pause, while it fails for a reason that may pass. */
export async function withLlmRetry<T>(operation: () => Promise<T>, attempts = 3): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await operation();
    } catch (error) {
      if (attempt >= attempts || !isTransientLlmError(error)) throw error;
      const waitMs = 400 * 2 ** (attempt - 1);
      console.error(
        `[llm-retry] transient failure (attempt ${attempt}/${attempts}), retry in ${waitMs}ms: ${messageOf(error)}`,
      );
      await delay(waitMs);
    }
  }
}

export function isTransientLlmError(error: unknown): boolean {
  const cause = error instanceof Error && error.cause instanceof Error ? error.cause.message : '';
  return TRANSIENT_RE.test(messageOf(error)) || TRANSIENT_RE.test(cause);
}
