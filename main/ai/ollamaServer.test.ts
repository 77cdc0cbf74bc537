import { afterAll, expect, test, vi } from 'vitest';
import { platform } from '../../platform';
import { installModelProgram, startModelServer } from '../../test/standIn/modelServer';
import { patchSettings } from '../core/settings';
import { userDataFile } from '../store/foundations';
import { pushLlmConfigToWorker } from './llmConfig';
import { listOllamaModels, pullOllamaModel } from './ollamaModels';
import {
  DEFAULT_URL,
  ensureOllamaRunning,
  MANAGED_URL,
  probe,
  stopManagedOllama,
} from './ollamaServer';
import { buildWorker } from './testModel';
import { aiWorker } from './worker';

const sent: [name: string, payload: Record<string, unknown>][] = [];
const window = { send: (name: string, payload: never) => sent.push([name, payload]) };
vi.spyOn(platform.windows, 'all').mockReturnValue([window as never]);

// A server of the user's own would be taken instead, as it should be.
const isFree = !(await probe(DEFAULT_URL)) && !(await probe(MANAGED_URL));

afterAll(() => {
  aiWorker.stop();
  stopManagedOllama();
});

test.skipIf(!isFree)(
  'the first chat starts the server; the next start of Orbelo finds it',
  async () => {
    vi.spyOn(platform.app, 'resourcesPath').mockReturnValue(userDataFile('resources'));
    await buildWorker();
    await patchSettings({ llm: { provider: 'ollama' } });
    await pushLlmConfigToWorker();
    const chat = () =>
      aiWorker.call('worker:llmChat', { messages: [{ role: 'user', content: 'Say "ok"' }] });
    vi.stubEnv('PATH', userDataFile('bin'));
    await expect(chat()).rejects.toThrow('llm-server-missing');

    // None ships with this build, but the user has one.
    await installModelProgram(userDataFile('bin'));
    sent.length = 0;
    const answers = await Promise.all([chat(), chat()]);
    expect(answers.map(({ text }) => text)).toEqual(['ok', 'ok']);
    const phases = sent.map(([, { phase, ok }]) => (ok ? `${phase} ok` : phase));
    expect(phases).toEqual(['starting', 'done ok', 'done ok']);

    vi.resetModules();
    const next = await import('./ollamaServer');
    expect(await next.ensureOllamaRunning()).toEqual({
      reachable: true,
      baseUrl: MANAGED_URL,
      alreadyRunning: true,
    });
  },
);

test('a server set up elsewhere is asked, never started', async () => {
  const server = await startModelServer();
  expect(await ensureOllamaRunning(`${server.url}/`)).toMatchObject({ baseUrl: server.url });
  expect(await listOllamaModels(server.url)).toEqual({
    reachable: true,
    models: [{ name: 'stand-in', sizeBytes: 4096 }],
  });
  await server.stop();
  expect(await ensureOllamaRunning(server.url)).toMatchObject({
    reachable: false,
    error: `llm-server-down: ollama not reachable at ${server.url} — start it on the configured port`,
  });
});

test('a pull shows its progress, and fails also when the error comes last', async () => {
  const server = await startModelServer();
  sent.length = 0;
  expect(await pullOllamaModel('gemma', server.url)).toEqual({ ok: true });
  expect(sent.map(([, payload]) => payload)).toEqual([
    { name: 'gemma', status: 'pulling manifest' },
    { name: 'gemma', status: 'downloading', bytesDone: 1000, bytesTotal: 4096 },
    { name: 'gemma', status: 'downloading', bytesDone: 4096, bytesTotal: 4096 },
    { name: 'gemma', status: 'success', finished: { ok: true } },
  ]);
  const error = 'pull model manifest: file does not exist';
  expect(await pullOllamaModel('unknown', server.url)).toEqual({ ok: false, error });
  expect(sent.at(-1)![1]).toMatchObject({ finished: { ok: false, error } });
  await server.stop();
});
