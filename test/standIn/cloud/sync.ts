import { type CloudPart, type CloudReply, type CloudRequest, refusal, tokenOf } from './protocol';

export interface SyncedItem {
  kind: string;
  id: string;
  updatedAt: string;
  data?: unknown;
  deleted?: boolean;
}

interface Change {
  item: SyncedItem;
  /** Counts on with each item that comes. */
  change: number;
}

const MOST_ITEMS = 500;
const PAGE = 200;

/** What an account's devices tell each other. */
export class Sync implements CloudPart {
  /** How many items came with each push. */
  pushes: number[] = [];
  /** Of each user, by "<kind>/<id>". */
  readonly #items = new Map<string, Map<string, Change>>();
  readonly #codes = new Map<string, string>();
  #changes = 0;

  /** As the phone does. */
  send(user: string, items: SyncedItem[]): void {
    for (const item of items) {
      const change = ++this.#changes;
      this.#of(user).set(`${item.kind}/${item.id}`, { item, change });
    }
  }

  /** What the phone would see; deleted items too. */
  items(user: string): SyncedItem[] {
    return [...this.#of(user).values()].map(({ item }) => item);
  }

  item(user: string, key: string): SyncedItem | undefined {
    return this.#of(user).get(key)?.item;
  }

  answer({ path, user, data }: CloudRequest): CloudReply | undefined {
    if (path === '/v1/pair/claim') return this.#claim(data.code);
    if (!/^\/v1\/(sync|pair|ai\/token)\b/.test(path)) return undefined;
    if (!user) return refusal(401, 'invalid_token');
    switch (path) {
      case '/v1/sync/push':
        if (data.items.length > MOST_ITEMS) return refusal(413, 'too_many_items');
        this.pushes.push(data.items.length);
        this.send(user, data.items);
        return {};
      case '/v1/sync/pull':
        return this.#pull(user, data.since);
      case '/v1/pair/create': {
        const code = String(100_000 + this.#codes.size);
        this.#codes.set(code, user);
        const expiresAt = new Date(Date.now() + 600_000).toISOString();
        return { json: { ok: true, code, expiresAt } };
      }
      case '/v1/ai/token':
        return { json: { ok: true, token: tokenOf(user) } };
      default:
        return undefined;
    }
  }

  #pull(user: string, since: number): CloudReply {
    const news = [...this.#of(user).values()]
      .filter(({ change }) => change > since)
      .sort((a, b) => a.change - b.change);
    const page = news.slice(0, PAGE);
    const cursor = page.at(-1)?.change ?? since;
    const items = page.map(({ item }) => item);
    return { json: { ok: true, items, cursor, hasMore: news.length > PAGE } };
  }

  /** A code is good for one phone. */
  #claim(code: string): CloudReply {
    const user = this.#codes.get(code);
    this.#codes.delete(code);
    return user ? { json: { ok: true, token: tokenOf(user) } } : refusal(404, 'not_found');
  }

  #of(user: string): Map<string, Change> {
    const items = this.#items.get(user) ?? new Map();
    this.#items.set(user, items);
    return items;
  }
}
