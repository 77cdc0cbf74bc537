import type { XEvent } from 'x11';

/** A connection to the X server. Every request is checked: what the server refuses is thrown. */
export interface XDisplay {
  root: number;
  keycodes: { first: number; last: number };
  request<T = void>(name: string, ...args: unknown[]): Promise<T>;
  atom(name: string): Promise<number>;
  newId(): number;
  extension(name: string): Promise<{ [request: string]: (...args: unknown[]) => void }>;
  onEvent(listener: (event: XEvent) => void): void;
  onEnd(listener: () => void): void;
  close(): void;
}

export function hasXDisplay(): boolean {
  return process.platform === 'linux' && !!process.env.DISPLAY;
}

export async function openXDisplay({ sharesMemory = false } = {}): Promise<XDisplay> {
  const { default: x11 } = await import('x11');
  const display = await new Promise<import('x11').Display>((resolve, reject) => {
    x11.createClient({ shm: sharesMemory }, (error, opened) =>
      error ? reject(error) : resolve(opened),
    );
  });
  const client = display.client;
  // Errors of requests reach their callers; a server that goes away is told through 'end'.
  client.on('error', () => {});
  client.stream.unref?.();

  const request = <T>(name: string, ...args: unknown[]): Promise<T> =>
    new Promise((resolve, reject) => {
      const send = client[name] as (...args: unknown[]) => void;
      send.call(client, ...args, (error: Error | undefined, answer: T) => {
        if (error) reject(error);
        else resolve(answer);
        return true; // handled: keeps the client from raising it again
      });
    });

  return {
    root: display.screen[0]!.root,
    keycodes: { first: display.min_keycode, last: display.max_keycode },
    request,
    atom: (name) => request('InternAtom', false, name),
    newId: () => (client.AllocID as () => number)(),
    extension: (name) =>
      new Promise((resolve, reject) => {
        client.require(name, (error, extension) => (error ? reject(error) : resolve(extension)));
      }),
    onEvent: (listener) => client.on('event', listener),
    onEnd: (listener) => client.on('end', () => listener()),
    close: () => client.terminate(),
  };
}
