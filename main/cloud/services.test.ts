import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as delay } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { askService } from './services';

/** Sends "/elsewhere" on; of everything else it answers the beginning. */
const server = createServer(({ url }, response) => {
  if (url === '/elsewhere') response.writeHead(302, { location: '/' }).end();
  else response.write('half');
});
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  vi.stubEnv('ORBELO_SHARE_API', `http://127.0.0.1:${(server.address() as AddressInfo).port}`);
});
afterAll(() => {
  vi.unstubAllEnvs();
  server.closeAllConnections();
  server.close();
});

test('an answer that hangs is given up, also after memory was tidied up', async () => {
  setFlagsFromString('--expose-gc');
  const collectGarbage: () => void = runInNewContext('gc');
  const patience = new AbortController();
  const response = await askService('share', '/', { signal: patience.signal });
  const body = response.text();
  for (let times = 0; times < 3; times++) {
    await delay(50);
    collectGarbage();
  }
  patience.abort(new Error('given up'));
  await expect(body).rejects.toThrow('given up');
});

test('no request follows a service to another address', async () => {
  await expect(askService('share', '/elsewhere', { token: 'secret' })).rejects.toThrow('sends on');
});
