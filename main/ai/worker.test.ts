import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ModelServer } from '../../test/standIn/modelServer';
import { startTestModel } from './testModel';
import { aiWorker } from './worker';

let model: ModelServer;
beforeAll(async () => {
  model = await startTestModel();
});
afterAll(() => model.stop());

const chat = (content: string, onPartial?: (delta: string) => void) =>
  aiWorker.call('worker:llmChat', { messages: [{ role: 'user', content }] }, { onPartial });
const ping = () => aiWorker.call('worker:ping', {});

test('a worker that dies fails its requests; the next one knows the provider', async () => {
  const { pid } = await ping();
  expect(pid).not.toBe(process.pid);
  model.misbehave('slow');
  const dying = chat('[00:01] one two three four', () => process.kill(pid, 'SIGKILL'));
  await expect(dying).rejects.toThrow('worker exited');
  await expect(chat('Say "ok"')).resolves.toMatchObject({ text: 'ok', providerName: 'ollama' });
  expect((await ping()).pid).not.toBe(pid);
});

test('the late end of a stopped worker leaves the new one alone', async () => {
  aiWorker.stop();
  const { pid } = await ping();
  model.misbehave('slow');
  await expect(
    chat('[00:01] this takes longer than the old one needs to end'),
  ).resolves.toBeTruthy();
  expect((await ping()).pid).toBe(pid);
});

test('chats wait for each other, and each caller hears its own words', async () => {
  model.misbehave('slow');
  const asked = model.chats.length;
  const heard: string[] = [];
  const first = chat('[00:01] first', (delta) => heard.push(delta));
  const second = chat('[00:01] second', (delta) => heard.push(delta));
  await ping();
  expect(model.chats.length).toBeLessThanOrEqual(asked + 1);
  const texts = (await Promise.all([first, second])).map(({ text }) => text);
  expect(heard.join('')).toBe(texts.join(''));
  expect(texts[1]).toContain('second');
});

test('a passing failure is tried again, a refusal is not, and a failure within an answer is one', async () => {
  const asked = model.chats.length;
  model.misbehave('busy', 'well');
  await expect(chat('Say "ok"')).resolves.toMatchObject({ text: 'ok' });
  model.misbehave('refuse');
  await expect(chat('Say "ok"')).rejects.toThrow('ollama 401');
  model.misbehave('error');
  await expect(chat('[00:01] a b c')).rejects.toThrow('ollama: the model ran out of memory');
  expect(model.chats.length).toBe(asked + 4);
});
