import { parentPort } from 'node:worker_threads';
import { messageOf } from '../../shared/messageOf';
import type { Answer, Answered, Asked } from './threads';

/** The end of `startThread` that lies in the thread itself. */
export function answerRequests(requests: Record<string, (...args: never[]) => unknown>): void {
  parentPort!.on('message', async ({ number, name, args }: Asked) => {
    const answer = await answerTo(requests[name]!, args as never[]);
    parentPort!.postMessage({ number, answer } satisfies Answered);
  });
}

async function answerTo(request: (...args: never[]) => unknown, args: never[]): Promise<Answer> {
  try {
    return { value: await request(...args) };
  } catch (error) {
    return { error: messageOf(error) };
  }
}
