import { beforeEach, expect, test, vi } from 'vitest';
import { cloudForTests } from '../testCloud';
import { SyncEngine, type SyncProgress } from './engine';
import { createTransport, type SyncItem } from './transport';

const service = cloudForTests();
beforeEach(() => {
  service.sync.pushes = [];
});

function engineWith(queue: SyncItem[]) {
  let progress: SyncProgress = { cursor: 0, queue };
  const engine = new SyncEngine({
    transport: createTransport(),
    store: {
      load: async () => progress,
      save: async (next) => {
        progress = next;
      },
    },
    token: async () => process.env.ORBELO_ACCOUNT_TOKEN || undefined,
  });
  return { engine, queued: () => progress.queue, cursor: () => progress.cursor };
}

const item = (id: string, updatedAt = 'v1'): SyncItem => ({ kind: 'thing', id, updatedAt });
const things = (count: number) => Array.from({ length: count }, (_, number) => item(`${number}`));

test('a long queue goes out in pieces, and goes on after the one that failed', async () => {
  const { engine, queued } = engineWith(things(1200));
  service.trouble = () =>
    service.sync.pushes.length === 1 ? { status: 503, json: { error: 'busy' } } : undefined;
  expect(await engine.sync(async () => {})).toMatchObject({ ok: false, error: 'busy' });
  expect(queued()).toEqual(things(1200).slice(500));

  service.trouble = () => undefined;
  const applied: SyncItem[] = [];
  const outcome = await engine.sync(async (items) => void applied.push(...items));
  expect(outcome).toEqual({ ok: true, pushed: 700, pulled: 1200 });
  expect(service.sync.pushes).toEqual([500, 500, 200]);
  expect(queued()).toEqual([]);
  expect(applied).toHaveLength(1200);
});

test('of each thing only the newest waits, also when it comes while an older one is on its way', async () => {
  const { engine, queued } = engineWith([item('a'), item('b')]);
  await engine.enqueueMany([item('c', 'v2'), item('a', 'v2'), item('c', 'v3')]);
  expect(queued()).toEqual([item('b'), item('c', 'v3'), item('a', 'v2')]);

  let later: Promise<void> | undefined;
  service.trouble = ({ path }) => {
    if (path.endsWith('push')) later ??= engine.enqueueMany([item('a', 'v4')]);
    return undefined;
  };
  await engine.sync(async () => {});
  await later;
  expect(queued()).toEqual([item('a', 'v4')]);
});

test('what could not be taken in comes again, and a page that leads nowhere comes once', async () => {
  service.sync.send('ada', [item('from the phone')]);
  const { engine, cursor } = engineWith([]);
  const fail = async () => {
    throw new Error('disk full');
  };
  expect(await engine.sync(fail)).toMatchObject({ ok: false, error: 'error' });
  expect(cursor()).toBe(0);

  service.trouble = () => ({ json: { ok: true, items: [null], cursor: 0, hasMore: true } });
  expect(await engine.sync(fail)).toEqual({ ok: true, pushed: 0, pulled: 0 });
});

test.each([
  { given: 'a broken line', trouble: 'broken' as const, error: 'network' },
  { given: 'an answer that is none', trouble: { status: 502, json: [] }, error: 'http_error' },
])('$given is told by its code', async ({ trouble, error }) => {
  service.trouble = () => trouble;
  const { engine, queued } = engineWith(things(1));
  expect(await engine.sync(async () => {})).toMatchObject({ ok: false, error });
  expect(queued()).toHaveLength(1);
});

test('signed out, nothing is sent', async () => {
  vi.stubEnv('ORBELO_ACCOUNT_TOKEN', '');
  const before = service.requests.length;
  const { engine } = engineWith(things(1));
  expect(await engine.sync(async () => {})).toMatchObject({ ok: false, error: 'unauthenticated' });
  expect(service.requests).toHaveLength(before);
});
