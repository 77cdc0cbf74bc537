import type { Channel, ChannelInput, ChannelOutput } from '../../shared/contracts';
import type { EventName, EventPayload } from '../../shared/events';

declare const orbelo: {
  invoke<C extends Channel>(channel: C, input: ChannelInput<C>): Promise<ChannelOutput<C>>;
  subscribe<E extends EventName>(name: E, listener: (payload: EventPayload<E>) => void): () => void;
};

/** Asks the main process. Rejects with an error whose message holds the main process's own. */
export function invoke<C extends Channel>(
  channel: C,
  input: ChannelInput<C>,
): Promise<ChannelOutput<C>> {
  return orbelo.invoke(channel, input);
}

/** Returns the way to stop listening. */
export function subscribe<E extends EventName>(
  name: E,
  listener: (payload: EventPayload<E>) => void,
): () => void {
  return orbelo.subscribe(name, listener);
}
