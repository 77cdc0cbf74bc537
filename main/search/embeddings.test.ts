import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { patchSettings } from '../core/settings';
import { buildThread } from '../core/testThread';
import { writeSession } from '../store/testSessions';
import { semanticStatus, setSemantic } from './embeddings';
import { reconcileIndex } from './reconcile';
import { search } from './search';

/** Stands in for the model server. Its models know these words as the same thing. */
const ALIKE = ['invoice', 'bill', 'regning'];

const asked: { model: string; input: string[] }[] = [];
let beforeAnswer = async () => {};

const server = createServer(async (request, response) => {
  if (request.url === '/api/tags') {
    const models = ['embeddinggemma:latest', 'other'].map((name) => ({ name }));
    return void response.end(JSON.stringify({ models }));
  }
  let body = '';
  for await (const part of request) body += part;
  const question = JSON.parse(body) as (typeof asked)[number];
  asked.push(question);
  await beforeAnswer();
  response.end(JSON.stringify({ embeddings: question.input.map(vectorOf) }));
});

const places = new Map<string, number>();

/** Counts each word at a place of its own. */
function vectorOf(text: string): number[] {
  const vector = new Array<number>(300).fill(0);
  for (const word of text.toLowerCase().match(/\w+/g) ?? []) {
    const known = ALIKE.includes(word) ? ALIKE[0]! : word;
    if (!places.has(known)) places.set(known, places.size);
    vector[places.get(known)!]! += 1;
  }
  return vector;
}

beforeAll(async () => {
  await buildThread('main/search/thread/index.ts', 'search-index.js');
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  await patchSettings({ llm: { provider: 'ollama', ollamaUrl: `http://127.0.0.1:${port}` } });
  await writeSession('paid', { title: 'Monday' }, { 'summary.md': 'The bill was too high' });
  await writeSession('ferry', { title: 'Tuesday' }, { 'summary.md': 'A ferry left without us' });
  await reconcileIndex();
});

afterAll(() => server.close());

async function embedded(): Promise<void> {
  await vi.waitFor(async () => {
    const { embedded, total, embedding } = await semanticStatus();
    expect({ embedded, embedding }).toEqual({ embedded: total, embedding: false });
  }, 10_000);
}

test('finds what is about the same, once every text has its vector', async () => {
  expect(await semanticStatus()).toEqual({
    enabled: false,
    model: 'embeddinggemma',
    available: true,
    modelInstalled: false,
    embedded: 0,
    total: 4,
    embedding: false,
  });
  expect(await search('high invoice')).toEqual([]);
  expect(await setSemantic(true)).toMatchObject({ enabled: true, modelInstalled: true });
  await embedded();
  const [found, ...others] = await search('high invoice');
  expect(others).toEqual([]);
  expect(found).toMatchObject({ sessionId: 'paid', snippets: [{ text: 'The bill was too high' }] });
  expect(await search('high invoice', { space: 'study' })).toEqual([]);
});

test('a model that is not there is said to be missing, and search goes by words', async () => {
  expect(await setSemantic(true, 'missing')).toMatchObject({
    enabled: true,
    modelInstalled: false,
  });
  expect(await search('bill')).toHaveLength(1);
  expect(await search('invoice')).toEqual([]);
});

test('another model makes all vectors anew, and only new texts are asked for later', async () => {
  asked.length = 0;
  await setSemantic(true, 'other');
  await embedded();
  expect(asked.map(({ model, input }) => [model, input.length])).toEqual([['other', 4]]);
  await writeSession('late', { title: 'Wednesday' });
  await reconcileIndex();
  await embedded();
  expect(asked[1]).toEqual({ model: 'other', input: ['Wednesday'] });
  expect(await search('regning')).toHaveLength(1);
});

test('switched off, it ends after the texts that are with the model', async () => {
  for (let number = 0; number < 40; number++) await writeSession(`s${number}`);
  asked.length = 0;
  beforeAnswer = async () => void (await setSemantic(false));
  await reconcileIndex();
  await vi.waitFor(async () => {
    expect(await semanticStatus()).toMatchObject({ embedded: 5 + 32, embedding: false });
  }, 10_000);
  expect(asked).toHaveLength(1);
});
