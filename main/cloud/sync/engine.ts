import type { SyncItem, SyncTransport } from './transport';
import { SyncError } from './transport';

/** Most items that the service takes at once. */
const PUSH_BATCH = 500;

export interface SyncProgress {
  /** The service's count of changes up to which they have been taken in here. */
  cursor: number;
  /** Changes that the service has still to get, oldest first; of each thing only the newest. */
  queue: SyncItem[];
}

export interface SyncStore {
  load(): Promise<SyncProgress>;
  save(progress: SyncProgress): Promise<void>;
}

export type SyncOutcome = { pushed: number; pulled: number } & (
  | { ok: true }
  | { ok: false; error: string }
);

type Apply = (items: SyncItem[]) => Promise<void>;

export function itemKey({ kind, id }: Pick<SyncItem, 'kind' | 'id'>): string {
  return `${kind}/${id}`;
}

/** Brings queued changes to the service and takes in what other devices have sent there. */
export class SyncEngine {
  readonly #transport: SyncTransport;
  readonly #store: SyncStore;
  /** Undefined when nothing may be sent: signed out, or switched off meanwhile. */
  readonly #token: () => Promise<string | undefined>;
  #turn: Promise<unknown> = Promise.resolve();

  constructor(options: {
    transport: SyncTransport;
    store: SyncStore;
    token: () => Promise<string | undefined>;
  }) {
    this.#transport = options.transport;
    this.#store = options.store;
    this.#token = options.token;
  }

  /** Replaces what is queued of the same things. */
  async enqueueMany(items: SyncItem[]): Promise<void> {
    if (items.length === 0) return;
    const newest = new Map(items.map((item) => [itemKey(item), item]));
    await this.#change(({ cursor, queue }) => ({
      cursor,
      queue: [...queue.filter((item) => !newest.has(itemKey(item))), ...newest.values()],
    }));
  }

  /** What was just changed here reaches the service before the changes of others are taken in. */
  async sync(apply: Apply): Promise<SyncOutcome> {
    let pushed = 0;
    try {
      pushed = await this.#push();
      return { ok: true, pushed, pulled: await this.#pull(apply) };
    } catch (error) {
      const code = error instanceof SyncError ? error.code : 'error';
      return { ok: false, pushed, pulled: 0, error: code };
    }
  }

  async #push(): Promise<number> {
    const { queue } = await this.#store.load();
    for (let at = 0; at < queue.length; at += PUSH_BATCH) {
      const batch = queue.slice(at, at + PUSH_BATCH);
      await this.#transport.push(await this.#signedIn(), batch);
      // What was queued of the same thing meanwhile is newer, and still has to go.
      const sent = new Map(batch.map((item) => [itemKey(item), item.updatedAt]));
      await this.#change(({ cursor, queue }) => ({
        cursor,
        queue: queue.filter((item) => sent.get(itemKey(item)) !== item.updatedAt),
      }));
    }
    return queue.length;
  }

  async #pull(apply: Apply): Promise<number> {
    let pulled = 0;
    for (;;) {
      const { cursor: since } = await this.#store.load();
      const page = await this.#transport.pull(await this.#signedIn(), since);
      if (page.items.length > 0) await apply(page.items);
      pulled += page.items.length;
      // A page that leads nowhere would come again and again.
      if (page.cursor <= since) return pulled;
      await this.#change(({ queue }) => ({ cursor: page.cursor, queue }));
      if (!page.hasMore) return pulled;
    }
  }

  async #signedIn(): Promise<string> {
    const token = await this.#token();
    if (!token) throw new SyncError('unauthenticated', 0);
    return token;
  }

  /** One after the other, or a change would undo another. */
  #change(change: (progress: SyncProgress) => SyncProgress): Promise<void> {
    const changed = this.#turn.then(async () => this.#store.save(change(await this.#store.load())));
    this.#turn = changed.catch(() => {});
    return changed;
  }
}
