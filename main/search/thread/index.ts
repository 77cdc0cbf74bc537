import { parentPort } from 'node:worker_threads';
import { messageOf } from '../../../shared/messageOf';
import { findSessions } from './find';
import { changedSessions, indexSession, removeSession } from './sessions';
import { hasVectors, keepVectorsOf, storeVectors, textsToEmbed, vectorCounts } from './vectors';

const requests = {
  changedSessions,
  indexSession,
  removeSession,
  findSessions,
  hasVectors,
  vectorCounts,
  keepVectorsOf,
  textsToEmbed,
  storeVectors,
};

/** What the main process may ask, one after another; see `askIndex`. */
export type IndexRequests = typeof requests;

export interface Asked {
  number: number;
  name: keyof IndexRequests;
  args: unknown[];
}

export type Answer = { value: unknown } | { error: string };

export interface Answered {
  number: number;
  answer: Answer;
}

parentPort!.on('message', ({ number, name, args }: Asked) => {
  const answer = answerTo(requests[name] as (...args: unknown[]) => unknown, args);
  parentPort!.postMessage({ number, answer } satisfies Answered);
});

function answerTo(request: (...args: unknown[]) => unknown, args: unknown[]): Answer {
  try {
    return { value: request(...args) };
  } catch (error) {
    return { error: messageOf(error) };
  }
}
