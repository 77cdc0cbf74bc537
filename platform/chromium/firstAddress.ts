import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { PAGE_ORIGIN } from '../pageAddress';

/**
 * What the first window opens until it gets its page. It counts as the same site as the page, so the
 * browser has the page's process ready by then; and it never loads, since the port it is led to
 * accepts a connection and stays silent.
 */
export async function firstAddress(): Promise<{ startPage: string; hostRule: string }> {
  const sockets: Socket[] = [];
  const silent = createServer((socket) => sockets.push(socket.on('error', () => {}))).unref();
  leaveFirstAddress = () => {
    silent.close();
    for (const socket of sockets.splice(0)) socket.destroy();
  };
  silent.listen(0, '127.0.0.1');
  await once(silent, 'listening');
  const { port } = silent.address() as AddressInfo;
  const { host } = new URL(PAGE_ORIGIN);
  return {
    startPage: `${PAGE_ORIGIN}/start`,
    hostRule: `MAP ${host} 127.0.0.1:${port}`,
  };
}

/** Called when a window has its page: from then on no port is open. */
export let leaveFirstAddress = () => {};
