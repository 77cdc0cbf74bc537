import { type ZodType, z } from 'zod';
import { jsonOf, postToService } from '../services';

/** One thing that the user's devices tell each other, with its whole content. */
export const SyncItem = z.object({
  kind: z.string(),
  id: z.string(),
  updatedAt: z.string().default(''),
  data: z.unknown().optional(),
  // The thing is gone.
  deleted: z.boolean().optional(),
});
export type SyncItem = z.infer<typeof SyncItem>;

const texts = new WeakMap<SyncItem, string>();

/** Made once for each item: a library of transcripts would hold up the program each time. */
export function jsonOfItem(item: SyncItem): string {
  const text = texts.get(item) ?? JSON.stringify(item);
  texts.set(item, text);
  return text;
}

/** The object with the items added to it under the name, in pieces to be written one by one. */
export function jsonWithItems(object: object, name: string, items: SyncItem[]): string[] {
  const start = `${JSON.stringify(object).slice(0, -1)},"${name}":[`;
  return [start, ...items.flatMap((item, at) => [at > 0 ? ',' : '', jsonOfItem(item)]), ']}'];
}

const Page = z.object({
  // One odd item must not keep back all that come after it.
  items: z
    .array(SyncItem.nullable().catch(null))
    .transform((items) => items.filter((item) => item !== null)),
  cursor: z.number(),
  hasMore: z.boolean().default(false),
});

const Pairing = z.object({
  code: z.string().min(1),
  expiresAt: z.union([z.string(), z.number()]).default(''),
});

export class SyncError extends Error {
  override name = 'SyncError';

  /** `code` is the service's own, "network" without an answer, "http_error" without a code. */
  constructor(
    readonly code: string,
    readonly status: number,
  ) {
    super(`sync ${status}: ${code}`);
  }
}

export type SyncTransport = ReturnType<typeof createTransport>;

type Post = (path: string, body: object | string[]) => Promise<Response>;

/** Every request names the user by the account's token. */
export function createTransport(post: Post = (path, body) => postToService('sync', path, body)) {
  async function request(path: string, body: object): Promise<Record<string, unknown>> {
    const response = await post(path, body).catch(() => {
      throw new SyncError('network', 0);
    });
    const answer = await jsonOf(response);
    if (response.ok && answer.ok === true) return answer;
    throw new SyncError(String(answer.error || 'http_error'), response.status);
  }

  async function requestAs<T>(schema: ZodType<T>, path: string, body: object): Promise<T> {
    const answer = schema.safeParse(await request(path, body));
    if (!answer.success) throw new SyncError('bad_answer', 200);
    return answer.data;
  }

  return {
    async push(token: string, items: SyncItem[]): Promise<void> {
      await request('/v1/sync/push', jsonWithItems({ token }, 'items', items));
    },
    pull: (token: string, since: number) => requestAs(Page, '/v1/sync/pull', { token, since }),
    pairCreate: (token: string) => requestAs(Pairing, '/v1/pair/create', { token }),
  };
}
