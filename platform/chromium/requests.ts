import type { AppWindow, Requests } from '../index';

type Handler = (value: unknown, from: AppWindow) => unknown;

const handlers = new Map<string, Handler>();
const hearers = new Map<string, Handler>();

export const requests: Requests = {
  handle(wireName, answer) {
    handlers.set(wireName, answer);
  },
  removeHandler(wireName) {
    handlers.delete(wireName);
  },
};

/** For the layer itself: what its code in the windows tells, without waiting for an answer. */
export function hearPages(name: string, hearer: (value: never, from: AppWindow) => void): void {
  hearers.set(name, hearer as Handler);
}

export function answerPage(name: string, value: unknown, from: AppWindow): unknown {
  const handler = handlers.get(name);
  if (!handler) throw new Error(`nothing answers "${name}"`);
  return handler(value, from);
}

export function hearPage(name: string, value: unknown, from: AppWindow): void {
  hearers.get(name)?.(value, from);
}
