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

/** Two items with the same key are two versions of one thing. */
export function itemKey({ kind, id }: Pick<SyncItem, 'kind' | 'id'>): string {
  return `${kind}/${id}`;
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

/** Whole transcripts go back and forth. */
const LONGEST_SYNC_MS = 5 * 60_000;
/** Here somebody waits. */
const LONGEST_PAIRING_MS = 15_000;

let traffic = new AbortController();

/** Ends what is under way. */
export function cutOffTraffic(): void {
  traffic.abort();
  traffic = new AbortController();
}

// Every request names the user by the account's token.

/** Takes the items as JSON already. */
export async function push(token: string, items: string[]): Promise<void> {
  const start = `${JSON.stringify({ token }).slice(0, -1)},"items":[`;
  const body = [start, ...items.flatMap((item, at) => (at > 0 ? [',', item] : [item])), ']}'];
  await request('/v1/sync/push', body, LONGEST_SYNC_MS);
}

/** What other devices have sent, and this one, since the service counted so many changes. */
export function pull(token: string, since: number): Promise<z.infer<typeof Page>> {
  return requestAs(Page, '/v1/sync/pull', { token, since }, LONGEST_SYNC_MS);
}

export function createPairing(token: string): Promise<z.infer<typeof Pairing>> {
  return requestAs(Pairing, '/v1/pair/create', { token }, LONGEST_PAIRING_MS);
}

async function requestAs<T>(
  schema: ZodType<T>,
  path: string,
  body: object,
  longestMs: number,
): Promise<T> {
  const answer = schema.safeParse(await request(path, body, longestMs));
  if (!answer.success) throw new SyncError('bad_answer', 200);
  return answer.data;
}

async function request(
  path: string,
  body: object | string[],
  longestMs: number,
): Promise<Record<string, unknown>> {
  const response = await postToService('sync', path, body, {
    signal: AbortSignal.any([traffic.signal, AbortSignal.timeout(longestMs)]),
  }).catch(() => {
    throw new SyncError('network', 0);
  });
  const answer = await jsonOf(response);
  if (response.ok && answer.ok === true) return answer;
  throw new SyncError(String(answer.error || 'http_error'), response.status);
}
