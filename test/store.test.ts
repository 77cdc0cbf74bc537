import { mkdtemp, readdir, readFile, rename, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Channel, ChannelInput, ChannelOutput } from '../shared/contracts';
import { type RunningApp, startApp } from './app';

let home: string;
let app: RunningApp;

/** A Norwegian's computer, with a trash of its own. */
const start = () =>
  startApp({
    userData: join(home, 'data'),
    env: { LANGUAGE: '', LC_ALL: 'nb_NO.UTF-8', HOME: home, XDG_DATA_HOME: join(home, 'share') },
  });

const ask = <C extends Channel>(channel: C, input: ChannelInput<C>): Promise<ChannelOutput<C>> =>
  app.window.evaluate(
    ([channel, input]) =>
      (
        globalThis as unknown as { orbelo: { invoke: (...call: unknown[]) => never } }
      ).orbelo.invoke(channel, input),
    [channel, input] as const,
  );

const titles = async () => {
  const { items } = await ask('sessions:list', {});
  return items.map(({ session }) => session.title).sort();
};

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'orbelo-home-'));
  app = await start();
});

afterAll(async () => {
  await app.stop();
  await rm(home, { recursive: true, force: true, maxRetries: 10 });
});

test('a first start shows the samples; deleted, they stay away and wait in the trash', async () => {
  expect(await titles()).toEqual(['Velkommen til Brivana', 'Velkommen til Orbelo — eksempelmøte']);
  const { items } = await ask('sessions:list', {});
  for (const { session } of items) {
    await ask('sessions:delete', { sessionId: session.id, scope: 'all' });
  }
  expect(await titles()).toEqual([]);
  await app.stop();
  app = await start();
  expect(await titles()).toEqual([]);

  // As the file manager restores them.
  const trash = join(home, 'share/Trash');
  for (const file of await readdir(join(trash, 'info'))) {
    const info = await readFile(join(trash, 'info', file), 'utf8');
    const path = decodeURIComponent(/^Path=(.+)$/m.exec(info)![1]!);
    await rename(join(trash, 'files', file.replace('.trashinfo', '')), path);
  }
  expect(await titles()).toHaveLength(2);
});

test('people created from two places at once all arrive', async () => {
  await Promise.all(
    Array.from({ length: 20 }, (_, index) => ask('people:create', { name: `Person ${index}` })),
  );
  const { people } = await ask('people:list', {});
  expect(new Set(people.map(({ id }) => id)).size).toBe(20);
});

test('changes that are under way as the window closes are kept', async () => {
  await createWithoutWaiting('Late');
  await app.stop();
  expect(await storedNames('Late')).toHaveLength(MANY);
  app = await start();
});

test('a program that is killed loses no change that it has answered', async () => {
  const answered = await createWithoutWaiting('Cut');
  await vi.waitFor(async () => expect(await answered()).toBeGreaterThan(2), 30_000);
  const before = await answered();
  app.main.kill('SIGKILL');
  await app.stop();
  const stored = await storedNames('Cut');
  expect(stored.length).toBeGreaterThanOrEqual(before);
  expect(stored.length).toBeLessThan(MANY); // else it came too late to show anything
  app = await start();
});

const MANY = 60;

/** Answers how many of them have been answered so far. */
async function createWithoutWaiting(name: string): Promise<() => Promise<number>> {
  await app.window.evaluate(
    ([name, many]) => {
      const { orbelo } = globalThis as unknown as {
        orbelo: { invoke(channel: string, input: object): Promise<unknown> };
      };
      document.body.dataset.answered = '0';
      for (let number = 0; number < many; number++) {
        void orbelo.invoke('people:create', { name: `${name} ${number}` }).then(() => {
          document.body.dataset.answered = String(number + 1);
        });
      }
    },
    [name, MANY] as const,
  );
  return () => app.window.evaluate(() => Number(document.body.dataset.answered));
}

async function storedNames(beginning: string): Promise<string[]> {
  const { people } = JSON.parse(await readFile(join(home, 'data/people.json'), 'utf8'));
  return people
    .map(({ name }: { name: string }) => name)
    .filter((name: string) => name.startsWith(beginning));
}
