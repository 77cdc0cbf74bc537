import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

/** Serves a speech model. The first time it stops half-way, until the connection is broken off. */
export async function startModelHub() {
  const file = JSON.stringify({}).padEnd(1024 * 1024);
  let half: ServerResponse | null = null;
  const server = createServer((request, response) => {
    response.setHeader('content-length', file.length);
    if (request.method === 'HEAD' || half) return void response.end(file);
    half = response;
    response.write(file.slice(file.length / 2));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    breakOff: () => half?.destroy(),
    stop: () => new Promise((resolve) => server.close(resolve)),
  };
}

export type ModelHub = Awaited<ReturnType<typeof startModelHub>>;
