import type { ZodError } from 'zod';
import { platform } from '../../platform';
import {
  type Channel,
  type ChannelReply,
  type ChannelRequest,
  contracts,
} from '../../shared/contracts';
import { type EventName, type EventPayload, events } from '../../shared/events';
import { wireChannel, wireEvent } from '../../shared/wire';

/** The reply to a request that only asks for something to be done. */
export const done = { ok: true } as const;

const registered = new Set<Channel>();

/** The handler sees only checked input; the window's bridge checks what it returns. */
export function registerHandler<C extends Channel>(
  channel: C,
  handler: (input: ChannelRequest<C>) => ChannelReply<C> | Promise<ChannelReply<C>>,
): void {
  if (registered.has(channel)) throw new Error(`IPC channel already registered: ${channel}`);
  registered.add(channel);
  platform.requests.handle(wireChannel(channel), (value) => {
    const input = contracts[channel].input.safeParse(value);
    if (!input.success) throw toIpcError(channel, input.error, 'input');
    return underWay(handler(input.data as ChannelRequest<C>));
  });
}

const unanswered = new Set<unknown>();

function underWay<T>(answer: T): T {
  if (answer instanceof Promise) {
    const forget = () => unanswered.delete(answer);
    unanswered.add(answer);
    answer.then(forget, forget);
  }
  return answer;
}

/** Settles when nothing that a window has asked for is under way any more. */
export async function allAnswered(): Promise<void> {
  while (unanswered.size > 0) await Promise.allSettled(unanswered);
}

/** Listeners that a registrar attached to a service stay attached. */
export function unregisterAll(): void {
  for (const channel of registered) platform.requests.removeHandler(wireChannel(channel));
  registered.clear();
}

export function toIpcError(channel: string, { issues }: ZodError, side: 'input' | 'output'): Error {
  const message = `IPC ${side} validation failed for ${channel}: ${issues.length} issue(s)`;
  return Object.assign(new Error(message), { issues });
}

/** Tells every open window. An event that doesn't match its schema is dropped with a log line. */
export function emitEvent<E extends EventName>(name: E, payload: EventPayload<E>): void {
  const checked = events[name].safeParse(payload);
  if (!checked.success) {
    const { length } = checked.error.issues;
    console.error(`[ipc-event] ${name}: payload validation failed (${length} issues)`);
    return;
  }
  for (const window of platform.windows.all()) window.send(wireEvent(name), checked.data);
}
