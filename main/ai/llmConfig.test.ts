import { readFile } from 'node:fs/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { platform } from '../../platform';
import type { ModelServer } from '../../test/standIn/modelServer';
import { getSettings, patchSettings, settingsPath, updateSettings } from '../core/settings';
import { llmConfigForWindow, pushLlmConfigToWorker, setLlmConfig, testLlm } from './llmConfig';
import { resolveLlmConfig } from './resolvedLlmConfig';
import { startTestModel } from './testModel';

const KEY = 'sk-very-secret';

/** Turns a text over, so that the tests know what may lie on disk. */
const turned = (text: string) => [...text].reverse().join('');
vi.spyOn(platform.secureStorage, 'isAvailable').mockReturnValue(true);
const unlock = vi.spyOn(platform.secureStorage, 'unlock').mockResolvedValue(true);
vi.spyOn(platform.secureStorage, 'encrypt').mockImplementation((text) => Buffer.from(turned(text)));
const decrypt = vi
  .spyOn(platform.secureStorage, 'decrypt')
  .mockImplementation((bytes) => turned(String(bytes)));

let model: ModelServer;
beforeAll(async () => {
  model = await startTestModel();
});
afterAll(() => model.stop());

test('an API key reaches the model’s server and nobody else', async () => {
  await setLlmConfig({
    provider: 'openai',
    openaiApiKey: KEY,
    openaiBaseUrl: ` ${model.url}/v1/ `,
    openaiModel: 'gpt',
  });
  await pushLlmConfigToWorker();
  expect(await testLlm()).toEqual({
    ok: true,
    providerName: 'openai',
    modelUsed: 'gpt',
    sample: 'ok',
  });
  expect(model.chats.at(-1)!.headers.authorization).toBe(`Bearer ${KEY}`);

  model.misbehave('refuse');
  const refused = await testLlm();
  expect(refused.error).toContain('openai 401: unknown key');
  const view = await llmConfigForWindow();
  expect(view).toMatchObject({ openaiKeySet: true, secureStorageAvailable: true });
  const seen = JSON.stringify([refused, view, await readFile(settingsPath(), 'utf8')]);
  expect(seen).not.toContain(KEY);
});

test('a keyring that was locked at start-up gives the key once it is open', async () => {
  decrypt.mockImplementationOnce(() => {
    throw new Error('locked');
  });
  await pushLlmConfigToWorker();
  expect(await testLlm()).toMatchObject({ ok: true, providerName: 'openai' });
});

test('absent and empty fields keep what is stored, null removes it', async () => {
  await setLlmConfig({
    provider: 'ollama',
    openaiApiKey: '',
    openaiModel: null,
    ollamaThinking: true,
  });
  const { llm } = await getSettings();
  expect(llm).toMatchObject({ provider: 'ollama', openaiBaseUrl: ` ${model.url}/v1/ ` });
  expect(llm?.openaiApiKeyEncrypted).toBeTruthy();
  expect(llm).not.toHaveProperty('openaiModel');
  await setLlmConfig({ provider: 'openai', openaiApiKey: null, ollamaThinking: false });
  const cleared = (await getSettings()).llm!;
  expect([cleared.openaiApiKeyEncrypted, cleared.ollamaThinking]).toEqual([undefined, undefined]);
  await pushLlmConfigToWorker();
  expect(await testLlm()).toEqual({
    ok: false,
    error: 'llm-refused: openai selected but no API key configured',
  });
});

test('without secure storage a key is refused and nothing is written', async () => {
  unlock.mockResolvedValueOnce(false);
  const before = await readFile(settingsPath(), 'utf8');
  await expect(setLlmConfig({ provider: 'openai', openaiApiKey: KEY })).rejects.toThrow(
    'keyring-closed',
  );
  expect(await readFile(settingsPath(), 'utf8')).toBe(before);
});

test('settings without a model follow the environment; one that was turned off does not', async () => {
  vi.stubEnv('OPENAI_API_KEY', KEY);
  await patchSettings({ llm: { provider: 'mock' } });
  expect(await resolveLlmConfig()).toEqual({ provider: 'mock' });
  await updateSettings(({ llm, ...settings }) => settings);
  expect(await resolveLlmConfig()).toEqual({ provider: 'openai', openaiApiKey: KEY });
  expect(await llmConfigForWindow()).toMatchObject({ provider: 'ollama', openaiKeySet: false });
});
