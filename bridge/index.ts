import { startPageLayer } from '../platform/page/index';
import { askMain, hearMain } from '../platform/page/main';
import type { Channel } from '../shared/contracts';
import type { EventName } from '../shared/events';
import { wireChannel, wireEvent } from '../shared/wire';
import { showFirstPicture } from './firstPicture';

/** Served by `platform/chromium/addresses.ts`. */
const SCHEMAS_ADDRESS = '/bridge/schemas.js';

let schemas: Promise<typeof import('./schemas')> | undefined;

/**
 * Making the schemas takes longer than a window's first picture may wait, so they come after it.
 * Kept, since another import would let later messages overtake an event.
 */
function loadSchemas(): Promise<typeof import('./schemas')> {
  schemas ??= import(/* @vite-ignore */ SCHEMAS_ADDRESS);
  return schemas;
}

/** The page's only way to the main process. `renderer/bridge.ts` gives it its types. */
const orbelo = Object.freeze({
  async invoke(channel: Channel, input: unknown): Promise<unknown> {
    const [reply, output] = await Promise.all([
      askMain(wireChannel(channel), input),
      loadSchemas().then(({ outputSchema }) => outputSchema(channel)),
    ]);
    const checked = output.safeParse(reply);
    if (checked.success) return checked.data;
    const { length } = checked.error.issues;
    throw new Error(`IPC response for ${channel} did not match contract: ${length} issue(s)`);
  },

  subscribe(name: EventName, listener: (payload: unknown) => void): () => void {
    return hearMain(wireEvent(name), async (payload) => {
      const { eventSchema } = await loadSchemas();
      const checked = (await eventSchema(name)).safeParse(payload);
      if (checked.success) return listener(checked.data);
      const { length } = checked.error.issues;
      console.warn(`event ${name} dropped: ${length} validation issues`);
    });
  },
});

if (startPageLayer()) {
  Object.defineProperty(globalThis, 'orbelo', { value: orbelo });
  showFirstPicture();
}
