import { createHash, randomBytes } from 'node:crypto';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { emitEvent, registerHandler } from '../main/core/ipc';
import { registerAppHandlers } from '../main/shell/handlers/app';
import { serveMediaAddresses } from '../main/shell/mediaAddresses';
import { sessionsRoot } from '../main/store/foundations';
import { type AppWindow, platform } from '../platform';
import { pageOf } from '../platform/chromium/windows';
import { sessionFileUrl } from '../shared/mediaUrl';
import { wireEvent } from '../shared/wire';

// The test stands in for the main process: it opens real windows and talks with their pages.

let userData: string;
let main: AppWindow;
let capture: AppWindow;

beforeAll(async () => {
  userData = await mkdtemp(join(tmpdir(), 'orbelo-windows-'));
  vi.stubEnv('ORBELO_USER_DATA', userData);
  vi.stubEnv('ORBELO_HEADLESS', '1');
  vi.stubEnv('LC_ALL', 'nb_NO.UTF-8');
  // The foreign page of these tests lies on this computer.
  vi.stubEnv('ORBELO_BROWSER_ARGS', '--disable-features=LocalNetworkAccessChecks');
  registerAppHandlers();
  serveMediaAddresses();
  void platform.app.start();
  main = await openWindow({});
  capture = await openWindow({ capture: '1' });
});

afterAll(async () => {
  const closed = new Promise((resolve) => main.on('closed', () => resolve(null)));
  (await pageOf(main)).send('Browser.close').catch(() => {});
  await closed;
  await rm(userData, { recursive: true, force: true, maxRetries: 10 });
});

async function openWindow(query: Record<string, string>): Promise<AppWindow> {
  const window = platform.windows.open({ query, width: 900, height: 600, hidden: !!query.capture });
  await new Promise<void>((resolve) => window.on('ready-to-show', resolve));
  return window;
}

/** Runs in the page; a failure's message is thrown here. */
async function inPage<T>(window: AppWindow, expression: string): Promise<T> {
  const page = await pageOf(window);
  const { result, exceptionDetails } = await page.send('Runtime.evaluate', {
    expression: `(async () => ${expression})()`,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  });
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description);
  return result.value;
}

describe('requests', () => {
  test('the page is answered, and what the contract does not list is refused or left out', async () => {
    expect(await inPage(main, "orbelo.invoke('app:getInfo', {})")).toMatchObject({
      paths: { userData },
    });
    await expect(inPage(main, "orbelo.invoke('app:getInfo', { x: 1 })")).rejects.toThrow(
      'IPC input validation failed for app:getInfo: 1 issue(s)',
    );
    registerHandler('ai:echo', ({ text }) => ({ text, at: 1, secret: 'x' }));
    expect(await inPage(main, "orbelo.invoke('ai:echo', { text: 'æ😀', y: 2 })")).toEqual({
      text: 'æ😀',
      at: 1,
    });
    registerHandler('ai:ping', () => ({}) as never);
    await expect(inPage(main, "orbelo.invoke('ai:ping', {})")).rejects.toThrow(
      /^Error: IPC response for ai:ping did not match contract: \d issue\(s\)/,
    );
    expect(await inPage(main, 'Object.keys(orbelo)')).toEqual(['invoke', 'subscribe']);
  });

  test('sound arrives whole', async () => {
    let received = new ArrayBuffer(0);
    registerHandler('recording:appendMicChunk', ({ wav }) => {
      received = wav;
      return { path: 'mic/000000.wav', bytes: wav.byteLength };
    });
    const wav = 'Uint8Array.from({ length: 160044 }, (_, i) => i % 251).buffer';
    await inPage(
      main,
      `orbelo.invoke('recording:appendMicChunk', { sessionId: 's', index: 0, wav: ${wav} })`,
    );
    expect(
      Buffer.from(received).equals(Buffer.from(Array.from({ length: 160044 }, (_, i) => i % 251))),
    ).toBe(true);
  });
});

test('an event reaches every window, a command to one window only that one', async () => {
  const listen = `{
    globalThis.heard = [];
    for (const name of ['sessions:changed', 'capture:command'])
      orbelo.subscribe(name, (payload) => heard.push(payload.sessionId));
    const twice = orbelo.subscribe('sessions:changed', () => heard.push('gone'));
    twice();
    twice();
  }`;
  for (const window of [main, capture]) await inPage(window, listen);
  emitEvent('sessions:changed', { sessionId: 'all' });
  emitEvent('sessions:changed', {} as never);
  capture.send(wireEvent('capture:command'), { kind: 'pause', sessionId: 'one' });
  emitEvent('sessions:changed', { sessionId: 'last' });
  expect(await inPage(main, 'heard')).toEqual(['all', 'last']);
  expect(await inPage(capture, 'heard')).toEqual(['all', 'one', 'last']);
});

describe('media', () => {
  const SESSION = '20260301T093000-a1b2c3';
  const url = (path: string) => JSON.stringify(sessionFileUrl(SESSION, path));

  beforeAll(async () => {
    await mkdir(join(sessionsRoot(), SESSION, 'mic'), { recursive: true });
    await writeFile(join(sessionsRoot(), SESSION, 'mic/000000.wav'), wavOf(20_000_000));
    await writeFile(join(sessionsRoot(), SESSION, 'red.png'), RED_PIXEL);
    await writeFile(join(sessionsRoot(), SESSION, 'empty.txt'), '');
  });

  test('a sound of 20 MB plays, seeks at once and comes in pieces', async () => {
    expect(
      await inPage(
        main,
        `{
          const audio = new Audio(${url('mic/000000.wav')});
          audio.muted = true;
          await audio.play();
          audio.currentTime = 600;
          await new Promise((resolve) => audio.addEventListener('seeked', resolve));
          await new Promise((resolve) => audio.addEventListener('timeupdate', resolve));
          audio.pause();
          const piece = await fetch(audio.src, { headers: { range: 'bytes=1000-' } });
          return {
            duration: Math.round(audio.duration),
            position: Math.round(audio.currentTime),
            piece: (await piece.arrayBuffer()).byteLength,
          };
        }`,
      ),
    ).toEqual({ duration: 625, position: 600, piece: 1 << 20 });
  });

  test('a file that is fetched whole crosses in pieces, so that requests get past it', async () => {
    const { digest, ...fetched } = await inPage<Record<string, unknown>>(
      main,
      `{
        const response = await fetch(${url('mic/000000.wav')});
        const pieces = await Array.fromAsync(response.body);
        const digest = await crypto.subtle.digest('SHA-256', await new Blob(pieces).arrayBuffer());
        return {
          status: response.status,
          length: response.headers.get('content-length'),
          largest: Math.max(...pieces.map((piece) => piece.length)),
          digest: new Uint8Array(digest).toHex(),
          empty: (await (await fetch(${url('empty.txt')})).text()).length,
          missing: (await fetch(${url('none.txt')}, { mode: 'no-cors' })).type,
        };
      }`,
    );
    expect(fetched).toEqual({
      status: 200,
      length: '20000044',
      largest: 1 << 20,
      empty: 0,
      missing: 'opaque',
    });
    const written = await readFile(join(sessionsRoot(), SESSION, 'mic/000000.wav'));
    expect(digest).toBe(createHash('sha256').update(written).digest('hex'));
  });

  test('a picture drawn on a canvas can be exported', async () => {
    expect(
      await inPage(
        main,
        `{
          const image = new Image();
          image.crossOrigin = 'anonymous';
          image.src = ${url('red.png')};
          await image.decode();
          const context = document.createElement('canvas').getContext('2d');
          context.drawImage(image, 0, 0);
          context.canvas.toDataURL('image/jpeg', 0.8);
          return [...context.getImageData(0, 0, 1, 1).data];
        }`,
      ),
    ).toEqual([255, 0, 0, 255]);
  });

  test('what lies outside the session is refused', async () => {
    const page = await pageOf(main);
    const statuses: Record<string, number> = {};
    await page.send('Network.enable');
    page.on('Network.responseReceived', ({ response }) => {
      statuses[new URL(response.url).pathname] = response.status;
    });
    const paths = [`/${SESSION}/%2e%2e%2fother/session.json`, '/a.b/session.json'];
    for (const path of paths) {
      const address = JSON.stringify(`https://orbelo-session.invalid${path}`);
      await inPage(main, `fetch(${address}, { mode: 'no-cors' }).then(() => {})`);
    }
    expect(paths.map((path) => statuses[path])).toEqual([403, 400]);
  });
});

test('the page can be zoomed to any factor, and stays so when it loads again', async () => {
  const ratio = () => inPage<number>(main, 'devicePixelRatio');
  main.setZoom(1.23);
  await vi.waitFor(async () => expect(await ratio()).toBeCloseTo(1.23), 10_000);
  expect(main.zoom()).toBe(1.23);
  main.reload();
  await new Promise<void>((resolve) => main.on('ready-to-show', resolve));
  await vi.waitFor(async () => expect(await ratio()).toBeCloseTo(1.23), 10_000);
  main.setZoom(1);
});

test('dates are written as the system writes them', async () => {
  const date = 'new Date(2026, 2, 31).toLocaleDateString()';
  expect([await inPage(main, date), await inPage(capture, date)]).toEqual([
    '31.3.2026',
    '31.3.2026',
  ]);
});

test('a window that closes leaves nobody waiting for its page', async () => {
  const window = await openWindow({ hud: '1' });
  const asked = inPage(window, 'new Promise(() => {})');
  window.close();
  await expect(asked).rejects.toThrow('The page has gone');
});

test('a question nobody can answer is declined, and a crashed page comes back', async () => {
  expect(await inPage(main, "confirm('Delete?')")).toBe(false);
  const loaded = new Promise<void>((resolve) => main.on('ready-to-show', resolve));
  (await pageOf(main)).send('Page.crash').catch(() => {});
  await loaded;
  expect(await inPage(main, 'typeof orbelo.invoke')).toBe('function');
});

test('a page that keeps crashing is not loaded again at once', async () => {
  const window = await openWindow({ hud: '1' });
  const said = vi.spyOn(console, 'error');
  const crash = async () => (await pageOf(window)).send('Page.crash').catch(() => {});
  let loads = 0;
  window.on('ready-to-show', () => {
    loads++;
    void crash();
  });
  void crash();
  await vi.waitFor(
    () => expect(said).toHaveBeenCalledWith(expect.stringContaining('keeps crashing')),
    20_000,
  );
  expect(loads).toBe(2);
  const closed = new Promise<void>((resolve) => window.on('closed', resolve));
  window.close();
  await closed;
});

describe('foreign pages', () => {
  let server: Server;
  let foreign: string;
  beforeAll(async () => {
    server = createServer((_, response) => {
      response.setHeader('content-type', 'text/html');
      response.end(`<script>
        parent.postMessage([typeof orbelo, typeof orbeloPost, typeof orbeloReceive].join(), '*');
        fetch('https://orbelo-session.invalid/x/session.json').then(
          () => parent.postMessage('read', '*'), () => parent.postMessage('refused', '*'));
      </script>`);
    }).listen(0, '127.0.0.1');
    await new Promise((resolve) => server.once('listening', resolve));
    foreign = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  });
  afterAll(() => void server.close());

  test.each([
    ['a link', 'Object.assign(document.createElement("a"), { href: FOREIGN }).click()'],
    [
      'a link to a new window',
      'Object.assign(document.createElement("a"), { href: FOREIGN, target: "_blank" }).click()',
    ],
    [
      'a link to a file',
      'Object.assign(document.createElement("a"), { href: FOREIGN, download: "x.sh" }).click()',
    ],
    ['a script that moves on', '{ location.href = FOREIGN }'],
    ['a script that opens a window', '{ window.open(FOREIGN) }'],
    [
      'a form',
      '{ const form = document.createElement("form"); form.action = FOREIGN; form.target = "_blank"; document.body.append(form); form.submit(); }',
    ],
  ])('%s is handed over and leaves the window as it is', async (_, script) => {
    const handedOver = new Promise((resolve) => main.on('foreign-address', resolve));
    await inPage(main, `{ ${script.replaceAll('FOREIGN', JSON.stringify(foreign))} }`);
    expect(String(await handedOver).replace('?', '')).toBe(foreign);
    expect(await inPage(main, 'location.href')).toBe('https://orbelo.invalid/');
    expect(platform.windows.all()).toHaveLength(2);
  });

  test.each([
    ['a link', 'Object.assign(document.createElement("a"), { href: "?hud=1#x" }).click()'],
    ['a script', '{ location.href = "/?overlay=1" }'],
    ['a sent form', 'Object.assign(document.createElement("form"), { method: "post" })'],
    [
      'a form that opens a window',
      'Object.assign(document.createElement("form"), { target: "_blank" })',
    ],
  ])('%s gives no window another role, nor loads it anew', async (_, script) => {
    const handedOver = vi.fn();
    for (const window of [main, capture]) {
      const stop = window.on('foreign-address', handedOver);
      const kept = await inPage(
        window,
        `{
          const before = location.href;
          globalThis.isKept = true;
          const made = ${script.startsWith('{') ? `void (() => ${script})()` : script};
          if (made) (document.body.append(made), made.submit());
          await new Promise((resolve) => setTimeout(resolve, 500));
          return isKept && location.href === before;
        }`,
      );
      expect(kept).toBe(true);
      stop();
    }
    expect(handedOver).not.toHaveBeenCalled();
    expect(platform.windows.all()).toHaveLength(2);
  });

  test('a blank document gives way to the page', async () => {
    const loaded = new Promise<void>((resolve) => main.on('ready-to-show', resolve));
    await inPage(main, "{ location.href = 'about:blank' }");
    await loaded;
    expect(await inPage(main, 'typeof orbelo')).toBe('object');
  });

  test('an embedded frame has no way to the main process nor to recorded media', async () => {
    const page = await pageOf(main);
    await page.send('Page.setBypassCSP', { enabled: true });
    const reloaded = new Promise<void>((resolve) => main.on('ready-to-show', resolve));
    main.reload();
    await reloaded;
    const messages = await inPage<string[]>(
      main,
      `{
        const messages = [];
        const both = new Promise((resolve) => addEventListener('message', ({ data }) => {
          if (messages.push(data) === 2) resolve();
        }));
        document.body.append(Object.assign(document.createElement('iframe'), { src: '${foreign}' }));
        await both;
        return messages;
      }`,
    );
    expect(messages).toEqual(['undefined,undefined,undefined', 'refused']);
  });
});

function wavOf(bytes: number): Buffer {
  const wav = Buffer.concat([Buffer.alloc(44), randomBytes(bytes)]);
  wav.write('RIFF', 0);
  wav.writeUInt32LE(36 + bytes, 4);
  wav.write('WAVEfmt ', 8);
  wav.writeUInt32LE(16, 16);
  wav.writeUInt16LE(1, 20); // plain samples
  wav.writeUInt16LE(1, 22); // one channel
  wav.writeUInt32LE(16_000, 24);
  wav.writeUInt32LE(32_000, 28);
  wav.writeUInt16LE(2, 32);
  wav.writeUInt16LE(16, 34);
  wav.write('data', 36);
  wav.writeUInt32LE(bytes, 40);
  return wav;
}

const RED_PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==',
  'base64',
);
