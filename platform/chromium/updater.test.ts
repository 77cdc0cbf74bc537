import { createHash, generateKeyPairSync, randomBytes, sign } from 'node:crypto';
import { once } from 'node:events';
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { createServer, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { EditionId } from '../../shared/editions';
import { signedText } from '../../shared/updateFeed';
import type { Updater, UpdaterEvent } from '../index';
import { createUpdater } from './updater';

const maker = generateKeyPairSync('ed25519');
const PACKAGE = randomBytes(300_000);
const FACTS = {
  version: '1.10.0',
  file: 'orbelo_1.10.0_amd64.deb',
  size: PACKAGE.length,
  sha512: createHash('sha512').update(PACKAGE).digest('hex'),
};

let folder: string;
let service: Server;
let feed: string;
let sendPackage: (response: ServerResponse) => unknown;
let install: ReturnType<typeof vi.fn<(path: string, sha512: string) => Promise<boolean>>>;
let events: UpdaterEvent[];

beforeEach(async () => {
  vi.stubEnv('NO_PROXY', '127.0.0.1');
  folder = await mkdtemp(join(tmpdir(), 'orbelo-updater-'));
  feed = signedFeed({});
  sendPackage = (response) => response.end(PACKAGE);
  install = vi.fn(async () => true);
  service = createServer(({ url }, response) => {
    // The service sends everybody on to where the files lie.
    if (!url!.startsWith('/files')) response.writeHead(302, { location: `/files${url}` }).end();
    else if (url!.endsWith('.json')) response.end(feed);
    else sendPackage(response);
  });
  await once(service.listen(0, '127.0.0.1'), 'listening');
});

afterEach(async () => {
  service.closeAllConnections();
  service.close();
  await rm(folder, { recursive: true });
});

/** As after a start of version 1.9.0. */
async function startedUpdater(): Promise<Updater> {
  const updater = createUpdater({
    version: '1.9.0',
    edition: 'orbelo',
    publicKey: maker.publicKey.export({ format: 'pem', type: 'spki' }).toString(),
    folder: () => join(folder, 'updates'),
    install,
    restart: async () => {},
  });
  events = [];
  updater.on((event) => events.push(event));
  await updater.start(`http://127.0.0.1:${(service.address() as AddressInfo).port}/`);
  return updater;
}

function signedFeed(
  facts: Partial<typeof FACTS>,
  edition: EditionId = 'orbelo',
  key = maker,
): string {
  const all = { ...FACTS, ...facts };
  const signature = sign(null, Buffer.from(signedText(edition, all)), key.privateKey);
  return JSON.stringify({ ...all, signature: signature.toString('base64') });
}

test.each([
  ['the same version', () => signedFeed({ version: '1.9.0' }), { kind: 'none' }],
  ['an older version', () => signedFeed({ version: '1.8.12' }), { kind: 'none' }],
  [
    'a signature of somebody else',
    () => signedFeed({}, 'orbelo', generateKeyPairSync('ed25519')),
    'update-refused',
  ],
  ["the other edition's package", () => signedFeed({}, 'legal'), 'update-refused'],
  [
    'an old package under a new number',
    () => signedFeed({ version: '1.2.0' }).replace('1.2.0', '1.10.0'),
    'update-refused',
  ],
  ['a file elsewhere', () => signedFeed({ file: '../../orbelo.deb' }), 'update-unreadable'],
  ['a page in place of a feed', () => '<!doctype html>', 'update-unreadable'],
  ['a feed without end', () => signedFeed({}).padEnd(3 << 20), 'update-unreadable'],
])('%s is not offered', async (_what, makeFeed, outcome) => {
  feed = makeFeed();
  const updater = await startedUpdater();
  const check = updater.check();
  if (typeof outcome === 'string') {
    await expect(check).rejects.toThrow(outcome);
    expect(events).toEqual([{ kind: 'error', error: expect.any(Error) }]);
  } else {
    await check;
    expect(events).toEqual([outcome]);
  }
});

test.each([
  [
    'an answer that breaks off',
    (response: ServerResponse) => response.write(PACKAGE.subarray(9), () => response.destroy()),
    'offline',
  ],
  [
    'a longer file',
    (response: ServerResponse) => response.end(Buffer.concat([PACKAGE, PACKAGE])),
    'download-damaged',
  ],
  [
    'a refusal',
    (response: ServerResponse) => response.writeHead(403).end('no'),
    'update-unreadable',
  ],
])('%s leaves nothing behind', async (_what, send, code) => {
  sendPackage = send;
  const updater = await startedUpdater();
  await updater.check();
  await updater.download();
  expect(events.at(-1)).toMatchObject({
    kind: 'error',
    error: { message: expect.stringMatching(`^${code}: `) },
  });
  expect(await readdir(folder)).toEqual([]);
});

test('a finished download outlives the run, until it is changed or a newer version comes', async () => {
  const first = await startedUpdater();
  await first.check();
  await first.download();
  expect(events.at(-1)).toEqual({ kind: 'downloaded', version: '1.10.0' });

  const later = await startedUpdater();
  expect(events).toEqual([{ kind: 'downloaded', version: '1.10.0' }]);
  await later.installAndRestart();
  expect(install).toHaveBeenCalledExactlyOnceWith(
    join(folder, 'updates', FACTS.file),
    FACTS.sha512,
  );

  feed = signedFeed({ version: '1.11.0' });
  await later.check();
  expect(await readdir(folder)).toEqual([]);
  await later.download();
  await writeFile(join(folder, 'updates', FACTS.file), 'something else');
  await expect(later.installAndRestart()).rejects.toThrow('download-damaged');
  expect(install).toHaveBeenCalledOnce();
});
