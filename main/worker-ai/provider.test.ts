import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ChatRequest } from './contracts';
import { contextSize } from './ollama';
import { buildProvider } from './provider';

const seen: { path?: string; body: Record<string, unknown> }[] = [];
let answer = { status: 200, body: '' };
let next = {
  status: 200,
  body: '{"message":{"content":"yes"},"done":true}\n{"message":{"content":"cut',
};
const server = createServer(async (request, response) => {
  let text = '';
  for await (const part of request) text += part;
  seen.push({ path: request.url, body: JSON.parse(text) });
  const { status, body } = answer;
  answer = next;
  response.writeHead(status, { location: '/elsewhere' }).end(body);
});
let url: string;
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => void server.close());

const request: ChatRequest = { messages: [{ role: 'user', content: 'Really?' }] };
const ignore = () => {};

test.each([
  { refusal: 'this model does not support thinking', changed: { think: undefined } },
  { refusal: 'exceeds the CONTEXT length', changed: { options: { num_ctx: 131_072 } } },
])('an Ollama server that says "$refusal" is asked once more', async ({ refusal, changed }) => {
  const provider = buildProvider({ provider: 'ollama', ollamaUrl: url, ollamaModel: 'Qwen3:8b' });
  answer = { status: 400, body: refusal };
  expect(await provider.chat(request, ignore)).toMatchObject({
    text: 'yes',
    modelUsed: 'Qwen3:8b',
  });
  const [first, second] = seen.splice(0);
  expect(first!.body).toMatchObject({
    think: false,
    options: { num_ctx: 16_384, temperature: 0.3, top_k: 20 },
  });
  expect({ think: undefined, ...second!.body }).toMatchObject(changed);
});

const openai = () =>
  buildProvider({ provider: 'openai', openaiBaseUrl: url, openaiApiKey: 'sk-1' });

test('a server that takes no schema gets the plain request again, and from then on at once', async () => {
  const schema = { type: 'array', items: { type: 'string' } };
  const completion = JSON.stringify({ choices: [{ message: { content: '[]' } }] });
  for (const [provider, member, body] of [
    [buildProvider({ provider: 'ollama', ollamaUrl: url }), 'format', '{"done":true}\n'],
    [openai(), 'response_format', completion],
  ] as const) {
    const ask = () => provider.chat({ ...request, schema }, ignore);
    answer = { status: 400, body: '{"error":"invalid format"}' };
    next = { status: 200, body };
    await ask();
    answer = { status: 200, body };
    await ask();
    expect(seen.splice(0).map(({ body }) => member in body)).toEqual([true, false, false]);
  }
});

test('a model that takes no limit is asked without one', async () => {
  answer = { status: 400, body: '{"error":{"message":"Unsupported parameter: \'max_tokens\'"}}' };
  next = { status: 200, body: '{"choices":[{"message":{"content":"yes"}}]}' };
  expect(await openai().chat(request, ignore)).toMatchObject({ text: 'yes' });
  expect(seen.splice(0).map(({ body }) => 'max_tokens' in body)).toEqual([true, false]);
});

test.each([
  { body: '{"choices":[{"message":{"content":null}}],"usage":{"prompt_tokens":null}}', text: '' },
  {
    body: '{"choices":[{"message":{"content":[{"type":"thinking"},{"type":"text","text":"yes"}]}}]}',
    text: 'yes',
  },
  { body: '{"error":{"message":"no such model"}}', error: 'llm-failed: openai: no such model' },
  { body: '<h1>It works!</h1>', error: /^llm-wrong-address: .* answered: <h1>It works!/ },
  { status: 404, body: '404 page not found', error: 'llm-wrong-address' },
  { status: 302, body: '', error: /^llm-wrong-address: .* sends on to/ },
])('a server that answers $body', async ({ status = 200, body, text, error }) => {
  answer = { status, body };
  const chat = openai().chat(request, ignore);
  if (error) await expect(chat).rejects.toThrow(error);
  else expect(await chat).toMatchObject({ text });
  expect(seen.splice(0)).toHaveLength(1);
});

test.each([
  [20_000, 1024, 16_384],
  [30_000, 1024, 32_768],
  [200_000, 8192, 131_072],
])('%i characters and %i tokens to answer need a context of %i', (characters, tokens, size) => {
  expect(contextSize(characters, tokens)).toBe(size);
});

test('Orbelo Cloud is given a task and its variables, never a prompt', async () => {
  const provider = buildProvider({ provider: 'orbelo-cloud', cloudEndpoint: url, cloudToken: 't' });
  await expect(provider.chat(request, ignore)).rejects.toThrow('cloud-unsupported');
  expect(seen).toEqual([]);

  const cloud = { taskId: 'lens:mine:summary', vars: { transcript: 'Hello' } };
  answer = { status: 200, body: '{"ok":true,"text":"Notes"}' };
  expect(await provider.chat({ ...request, cloud }, ignore)).toMatchObject({ text: 'Notes' });
  expect(seen.splice(0)).toEqual([{ path: '/v1/ai/run', body: { token: 't', ...cloud } }]);

  answer = { status: 200, body: '{"ok":false,"error":"unsupported_lens"}' };
  await expect(provider.chat({ ...request, cloud }, ignore)).rejects.toThrow(
    /^cloud-unsupported: .*lens:mine:summary/,
  );
  answer = { status: 500, body: 'oops' };
  await expect(provider.chat({ ...request, cloud }, ignore)).rejects.toThrow(
    'llm-failed: Orbelo Cloud 500',
  );
});
