import { beforeEach, expect, test, vi } from 'vitest';
import { fingerprintOf } from '../../core/accountToken';
import { cloudForTests, signIn } from '../testCloud';
import { inBatches, pullNews, pushChanges } from './exchange';
import { readSyncState, updateSyncState } from './state';
import type { SyncItem } from './transport';

const service = cloudForTests();
const things = (count: number, data = ''): SyncItem[] =>
  Array.from({ length: count }, (_, number) => ({
    ...{ kind: 'recording', id: `${number}`, updatedAt: 'v1', data },
  }));

async function queued(queue?: SyncItem[]): Promise<SyncItem[]> {
  if (queue) await updateSyncState((state) => ({ ...state, queue }));
  return (await readSyncState()).queue;
}

beforeEach(async () => {
  const account = fingerprintOf('token-of-ada');
  await updateSyncState((state) => ({ ...state, enabled: true, account }));
  service.sync.pushes = [];
});

test.each([
  { given: 'many small things', items: things(1200), sizes: [500, 500, 200] },
  { given: 'large ones', items: things(5, 'x'.repeat(1_500_000)), sizes: [2, 2, 1] },
  {
    given: 'one that is too large by itself',
    items: [...things(2), ...things(1, 'x'.repeat(9_000_000)), ...things(1)],
    sizes: [2, 1, 1],
  },
])('$given go out in pieces', async ({ items, sizes }) => {
  const batches: number[] = [];
  for await (const batch of inBatches(items)) batches.push(batch.length);
  expect(batches).toEqual(sizes);
});

test('after a failure it goes on with what is left', async () => {
  await queued(things(1200));
  service.trouble = () =>
    service.sync.pushes.length === 1 ? { status: 503, json: { error: 'busy' } } : undefined;
  await expect(pushChanges()).rejects.toThrow('sync 503: busy');
  expect(await queued()).toEqual(things(1200).slice(500));

  service.trouble = () => undefined;
  await pushChanges();
  expect(service.sync.pushes).toEqual([500, 500, 200]);
  expect(await queued()).toEqual([]);
});

test('what is too much for the service holds up nothing else', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const [large] = things(1, 'x'.repeat(60_000));
  await queued([...things(9).slice(1), large!]);
  service.trouble = ({ path, body }) =>
    path.endsWith('push') && body.length > 50_000 ? { status: 413, json: [] } : undefined;
  await pushChanges();
  expect(service.sync.pushes.reduce((sum, count) => sum + count, 0)).toBe(8);
  expect(await queued()).toEqual([]);
});

test('a newer version that comes while an older one is on its way still has to go', async () => {
  const [old] = things(1);
  const newer = { ...old!, updatedAt: 'v2' };
  await queued([old!]);
  let later: unknown;
  service.trouble = () => {
    later ??= queued([newer]);
    return undefined;
  };
  await pushChanges();
  await later;
  expect(await queued()).toEqual([newer]);
});

test('a page that leads nowhere comes once, and nobody is asked for another account', async () => {
  service.trouble = () => ({ json: { ok: true, items: [null], cursor: 0, hasMore: true } });
  await pullNews();
  const { length } = service.requests;
  signIn(service, 'kari');
  await expect(pullNews()).rejects.toThrow('unauthenticated');
  expect(service.requests).toHaveLength(length);
});
