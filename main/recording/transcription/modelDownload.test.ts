import { createHash, randomBytes } from 'node:crypto';
import { readdir, readFile } from 'node:fs/promises';
import { createServer, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userDataFile } from '../../store/foundations';
import {
  cancelModelDownload,
  downloadModel,
  type ModelDownloadProgress,
  onModelDownloadProgress,
} from './modelDownload';
import { deleteModel, listInstalledModels, modelPath } from './modelFiles';

const ID = 'tiny-q5_1';
const MODEL = randomBytes(700_000);
const HASH = createHash('sha256').update(MODEL).digest('hex');

let hub: Server;
let answer: (response: ServerResponse) => void;
let announcedHash: string;
let records: ModelDownloadProgress[];
let stopListening: () => void;

beforeEach(async () => {
  hub = createServer((request, response) => {
    // The hub itself only tells where the file lies, and what it holds.
    if (request.url === '/elsewhere') return answer(response);
    const isKnown = request.url === '/ggerganov/whisper.cpp/resolve/main/ggml-tiny-q5_1.bin';
    const headers = { location: '/elsewhere', 'x-linked-etag': `"${announcedHash}"` };
    response.writeHead(isKnown ? 302 : 404, headers).end();
  });
  await new Promise<void>((resolve) => hub.listen(0, '127.0.0.1', resolve));
  vi.stubEnv('ORBELO_MODEL_HUB', `http://127.0.0.1:${(hub.address() as AddressInfo).port}`);
  announcedHash = HASH;
  records = [];
  stopListening = onModelDownloadProgress((record) => records.push(record));
});

afterEach(async () => {
  stopListening();
  hub.closeAllConnections();
  await new Promise((resolve) => hub.close(resolve));
  await deleteModel(ID);
});

test('a model is installed with progress on the way', async () => {
  answer = (response) => response.setHeader('content-length', MODEL.length).end(MODEL);
  const first = downloadModel(ID);
  await expect(downloadModel(ID)).rejects.toThrow(`already downloading ${ID}`);
  await first;
  expect(await listInstalledModels()).toEqual([{ id: ID, bytes: MODEL.length, installed: true }]);
  expect((await readFile(modelPath(ID))).equals(MODEL)).toBe(true);
  expect(records.length).toBeGreaterThan(2);
  expect(records.every(({ bytesTotal }) => bytesTotal === MODEL.length)).toBe(true);
  expect(records.at(-1)).toMatchObject({ finished: { ok: true, bytes: MODEL.length } });
});

test.each([
  {
    fault: 'a connection that breaks off',
    serve(response: ServerResponse) {
      response.setHeader('content-length', MODEL.length);
      response.write(MODEL.subarray(0, 300_000), () => response.destroy());
    },
    error:
      /^download-damaged: download tiny-q5_1: short read — got \d+ bytes, expected 700000\. .* Retry the download\.$/,
  },
  {
    fault: 'other content than announced',
    serve: (response: ServerResponse) => response.end(randomBytes(5000)),
    error: new RegExp(
      `^download-damaged: download ${ID}: content hash mismatch — got \\w+, expected ${HASH}\\.`,
    ),
  },
  {
    fault: 'an empty page in place of the model',
    serve: (response: ServerResponse) => response.end('<html>'),
    error: /^download-damaged: download tiny-q5_1: short read — got 6 bytes, expected 33554432\./,
  },
  {
    fault: 'a refusal',
    serve: (response: ServerResponse) => response.writeHead(404).end('no'),
    error: /^offline: download tiny-q5_1: HTTP 404$/,
  },
  {
    fault: 'a cancel half-way',
    serve(response: ServerResponse) {
      response.write(MODEL.subarray(0, 300_000), () => cancelModelDownload(ID));
    },
    error: /^cancelled$/,
  },
])('$fault leaves nothing behind and says what happened', async ({ serve, error }) => {
  answer = serve;
  await expect(downloadModel(ID)).rejects.toThrow(error);
  expect(await readdir(userDataFile('whisper-models')).catch(() => [])).toEqual([]);
  const { finished, ...last } = records.at(-1)!;
  expect(last).toEqual({ modelId: ID, bytesDone: 0, bytesTotal: 33554432 });
  expect(finished).toEqual({ ok: false, error: expect.stringMatching(error) });
});
