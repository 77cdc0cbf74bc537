import { createHash, randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { platform } from '../../platform';
import type { EventPayload } from '../../shared/events';
import { writeZipFile } from '../core/zipWriter';
import { userDataFile } from '../store/foundations';
import {
  cancelCudaPackDownload,
  cudaPackState,
  downloadCudaPack,
  onCudaPackProgress,
} from './cudaPack';
import { ollamaProgram } from './ollamaProgram';
import { stopManagedOllama } from './ollamaServer';

vi.mock('./ollamaServer', () => ({ stopManagedOllama: vi.fn() }));

const TAG = 'v0.9.1';
const shipped = userDataFile('resources/ollama/bin');
const packs = userDataFile('ollama-cuda');
const digestFile = join(shipped, 'ollama-windows-amd64.zip.sha256');

let archive: Buffer;
let answer: (response: ServerResponse) => void;
let reports: EventPayload<'ollamaCuda:downloadProgress'>[];
const host = createServer((request, response) => {
  const isKnown =
    request.url === `/ollama/ollama/releases/download/${TAG}/ollama-windows-amd64.zip`;
  if (request.url === '/elsewhere') answer(response);
  else response.writeHead(isKnown ? 302 : 404, { location: '/elsewhere' }).end();
});

beforeAll(async () => {
  await new Promise<void>((resolve) => host.listen(0, '127.0.0.1', resolve));
  const { port } = host.address() as AddressInfo;
  const realFetch = fetch;
  vi.spyOn(globalThis, 'fetch').mockImplementation((url, init) =>
    realFetch(String(url).replace('https://github.com', `http://127.0.0.1:${port}`), init),
  );
  vi.spyOn(platform.app, 'resourcesPath').mockReturnValue(userDataFile('resources'));
  vi.stubEnv('SystemRoot', userDataFile('Windows'));
  await put('Windows/System32/nvml.dll');
  await put('resources/ollama/bin/ollama.exe', 'server');
  await put('resources/ollama/bin/ollama-ref.txt', `${TAG}\n`);
  onCudaPackProgress((report) => reports.push(report));
  archive = await zip(['lib/ollama/cuda_v12/cublas.dll', 'lib/ollama/rocm/hip.dll', 'ollama.exe']);
});

afterAll(() => {
  host.closeAllConnections();
  host.close();
});

beforeEach(async () => {
  reports = [];
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  await rm(packs, { recursive: true, force: true });
  await put('ollama-cuda/v0.8.0/bin/ollama.exe');
  await expectArchive(archive);
});

async function put(name: string, content = 'x'): Promise<void> {
  await mkdir(join(userDataFile(name), '..'), { recursive: true });
  await writeFile(userDataFile(name), content);
}

async function zip(names: string[]): Promise<Buffer> {
  const path = userDataFile('made.zip');
  await writeZipFile(
    path,
    names.map((name) => ({ name, data: randomBytes(3_000_000) })),
  );
  return readFile(path);
}

function expectArchive(content: Buffer): Promise<void> {
  const digest = createHash('sha256').update(content).digest('hex');
  return writeFile(digestFile, `${digest}  ollama-windows-amd64.zip\n`);
}

test('the server runs from the pack once that is installed', async () => {
  // Without saying how much it is.
  answer = (response) => response.write(archive, () => response.end());
  vi.mocked(stopManagedOllama).mockImplementation(async () => {
    expect(existsSync(join(packs, TAG))).toBe(false);
  });
  expect(cudaPackState()).toBe('available');
  const first = downloadCudaPack();
  expect(cudaPackState()).toBe('downloading');
  await expect(downloadCudaPack()).rejects.toThrow('CUDA pack download already in progress');
  await first;
  expect(stopManagedOllama).toHaveBeenCalledOnce();

  expect(cudaPackState()).toBe('installed');
  expect(ollamaProgram()).toBe(join(packs, TAG, 'bin', 'ollama.exe'));
  expect(await readFile(ollamaProgram()!, 'utf8')).toBe('server');
  expect(await readdir(packs)).toEqual([TAG]);
  expect(await readdir(join(packs, TAG, 'bin/lib/ollama'))).toEqual(['cuda_v12']);

  const total = 1_460_000_000;
  expect(reports[0]).toMatchObject({ phase: 'downloading', bytesTotal: total });
  expect(reports.slice(-2)).toEqual([
    { phase: 'installing', bytesDone: archive.length, bytesTotal: total },
    { phase: 'installing', bytesDone: total, bytesTotal: total, finished: { ok: true } },
  ]);
});

test.each([
  {
    fault: 'a connection that breaks off',
    serve(response: ServerResponse) {
      response.setHeader('content-length', archive.length);
      response.write(archive.subarray(0, 5_000_000), () => response.destroy());
    },
    error: /CUDA pack download: short read — got \d+ of \d+ bytes\. The connection probably/,
  },
  {
    fault: 'another file than the expected one',
    serve: (response: ServerResponse) => response.end(Buffer.concat([archive, archive])),
    error: /CUDA pack download: not the expected file/,
  },
  {
    fault: 'a refusal',
    serve: (response: ServerResponse) => response.writeHead(503).end('no'),
    error: /CUDA pack download: HTTP 503$/,
  },
  {
    fault: 'an archive without the libraries',
    async serve(response: ServerResponse) {
      const other = await zip(['lib/ollama/rocm/hip.dll']);
      await expectArchive(other);
      response.end(other);
    },
    error: /^CUDA pack install: no cuda_v\* dirs found in the downloaded archive$/,
  },
  {
    fault: 'a cancel half-way',
    serve: (response: ServerResponse) =>
      response.write(archive.subarray(0, 5_000_000), cancelCudaPackDownload),
    error: /^cancelled$/,
  },
  {
    fault: 'a cancel while it is unpacked',
    serve(response: ServerResponse) {
      const stop = onCudaPackProgress(({ phase }) => {
        if (phase !== 'installing') return;
        cancelCudaPackDownload();
        stop();
      });
      response.end(archive);
    },
    error: /^cancelled$/,
  },
])('$fault leaves nothing behind and says what happened', async ({ serve, error }) => {
  answer = serve;
  await expect(downloadCudaPack()).rejects.toThrow();
  expect(await readdir(packs)).toEqual(['v0.8.0']);
  expect(cudaPackState()).toBe('available');
  expect(reports.at(-1)).toMatchObject({
    phase: 'downloading',
    finished: { ok: false, error: expect.stringMatching(error) },
  });
});

test.each([
  {
    where: 'on a Mac',
    change: () => vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin'),
  },
  { where: 'without the digest of the archive', change: () => rm(digestFile) },
  {
    where: 'without an NVIDIA card',
    change: () => rm(userDataFile('Windows'), { recursive: true }),
  },
])('nothing is offered $where', async ({ change }) => {
  await change();
  expect(cudaPackState()).toBe('unsupported');
  await expect(downloadCudaPack()).rejects.toThrow(
    'CUDA pack not downloadable (state: unsupported)',
  );
  expect(reports).toEqual([]);
});
