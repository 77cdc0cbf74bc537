import { setTimeout as delay } from 'node:timers/promises';
import { codeOf } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';

/** Runs the operation again, after a growing pause, while the way to the model is cut. */
export async function withLlmRetry<T>(operation: () => Promise<T>, attempts = 3): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await operation();
    } catch (error) {
      if (attempt >= attempts || codeOf(error) !== 'llm-unreachable') throw error;
      const waitMs = 400 * 2 ** (attempt - 1);
      console.error(
        `[llm-retry] transient failure (attempt ${attempt}/${attempts}), retry in ${waitMs}ms: ${messageOf(error)}`,
      );
      await delay(waitMs);
    }
  }
}
