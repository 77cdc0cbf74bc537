import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { invoke, subscribe } from '../renderer/data/bridge';
import type { Channel, ChannelInput, ChannelOutput } from '../shared/contracts';
import { defaultSettings } from '../shared/settings';
import { type RunningApp, startApp } from './app';
import { type ModelServer, startModelServer } from './standIn/modelServer';

declare const orbelo: { invoke: typeof invoke; subscribe: typeof subscribe };

const KEY = 'sk-very-secret';
const sessionId = 'orbelo-welcome'; // the sample meeting of a new profile

let userData: string;
let model: ModelServer;
let app: RunningApp;

/** Settings from before a model could be chosen in them, so that the environment decides. */
beforeAll(async () => {
  userData = await mkdtemp(join(tmpdir(), 'orbelo-ai-'));
  const { llm, ...settings } = defaultSettings();
  await writeFile(join(userData, 'settings.json'), JSON.stringify(settings));
  model = await startModelServer();
  const env = { OPENAI_API_KEY: KEY, OPENAI_BASE_URL: `${model.url}/v1` };
  app = await startApp({ userData, env });
});

afterAll(async () => {
  await app.stop();
  await model.stop();
  await rm(userData, { recursive: true, force: true, maxRetries: 10 });
});

function ask<C extends Channel>(channel: C, input: ChannelInput<C>): Promise<ChannelOutput<C>> {
  return app.window.evaluate(
    ([channel, input]) => orbelo.invoke(channel as C, input as ChannelInput<C>),
    [channel, input] as const,
  ) as Promise<ChannelOutput<C>>;
}

test('an API key that the server refuses is in no reply, no log and no file', async () => {
  model.misbehave('refuse');
  const refused = await ask('llm:test', {});
  expect(refused.error).toContain('openai 401: unknown key');
  expect(model.chats.at(-1)!.headers.authorization).toContain(KEY);
  const replies = [refused, await ask('llm:getConfig', {}), await ask('settings:get', {})];
  const files = await readdir(userData, { recursive: true, withFileTypes: true });
  const texts = files
    .filter((file) => file.isFile() && !file.parentPath.includes('browser'))
    .map((file) => readFile(join(file.parentPath, file.name), 'latin1'));
  const readable = [JSON.stringify(replies), app.log(), ...(await Promise.all(texts))];
  expect(readable.filter((text) => text.includes(KEY))).toEqual([]);
});

test('the window sees the summary grow; a worker killed meanwhile is replaced', async () => {
  await ask('llm:setConfig', { provider: 'ollama', ollamaUrl: model.url });
  const { pid } = await ask('ai:ping', {});
  expect(pid).not.toBe(app.main.pid);

  const before = await ask('summary:get', { sessionId });
  model.misbehave('slow');
  const first = app.window.evaluate(
    () => new Promise((resolve) => orbelo.subscribe('ai:streamDelta', resolve)),
  );
  const broken = ask('summary:generate', { sessionId }).catch(String);
  expect(await first).toEqual({ kind: 'summary', sessionId, delta: '## ' });
  process.kill(pid);
  expect(await broken).toContain('worker exited');
  expect(await ask('summary:get', { sessionId })).toEqual(before);

  const { text } = await ask('summary:generate', { sessionId });
  expect(text).toMatch(/^## Notes\n- /);
  expect(await ask('summary:get', { sessionId })).toEqual({ text });
  expect((await ask('ai:ping', {})).pid).not.toBe(pid);
});
