import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as delay } from 'node:timers/promises';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';
import { encodeMessage, readMessages } from './protocolMessages';
import { browserFault } from './startFaults';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

export type Params<C extends keyof Commands> = Commands[C]['paramsType'][0];
export type Result<C extends keyof Commands> = Commands[C]['returnType'];

/** One line of talk in the debugging protocol: with a page, or with the browser as a whole. */
export interface Session {
  send<C extends keyof Commands>(command: C, params?: Params<C>): Promise<Result<C>>;
  on<E extends keyof Events>(event: E, listener: (params: Events[E][0]) => void): void;
}

export interface Browser extends Session {
  session(id: string): Session;
  /** Settles when the browser has ended: with null when it did so in order, else with what the user should know. */
  readonly ended: Promise<string | null>;
  /** Lets it write down the windows' storage first. */
  close(): Promise<void>;
}

export interface BrowserOptions {
  profile: string;
  headless: boolean;
  /** A port on the loopback address beside the pipe, for developers; 0 takes any. */
  debugPort?: number;
  /** Called with the address at which the debugging port listens. */
  onDebugAddress?: (address: string) => void;
  /** Shown in the first window until it gets its page. */
  startPage: string;
  /** Where the start page's host is looked for. */
  hostRule?: string;
  extraArgs: string[];
}

/**
 * Starts the browser and speaks with it over a pipe, so that no other program can reach the windows.
 * It ends by itself when the pipe closes, even after this process was killed.
 */
export function startBrowser(options: BrowserOptions): Browser {
  const program = findBrowser();
  const child = spawn(program, browserArgs(options), {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    env: {
      ...process.env,
      // What it writes when it crashes holds parts of the pages: it stays with the user's data.
      BREAKPAD_DUMP_LOCATION: join(options.profile, 'crashes'),
      no_proxy: unproxiedHosts(options.startPage),
    },
    // Ctrl+C in a terminal goes to the main process alone, which then closes things in order.
    detached: true,
  });
  const [, , , toBrowser, fromBrowser] = child.stdio as unknown as [
    null,
    null,
    Readable,
    Writable,
    Readable,
  ];
  toBrowser.on('error', () => {}); // the end of the browser is told by 'exit'

  const waiting = new Map<
    number,
    { sessionId?: string; resolve(value: never): void; reject(error: Error): void }
  >();
  const listeners = new Map<string, ((params: never) => void)[]>();
  let lastId = 0;
  let hasEnded = false;
  let hasSpoken = false;

  const ended = endOf(child, program, options).then(({ message, isInOrder }) => {
    hasEnded = true;
    for (const { reject } of waiting.values()) reject(new Error(message));
    waiting.clear();
    // One that finds another at its profile leaves everything to that one, which we can't speak with.
    return isInOrder && hasSpoken ? null : message;
  });

  readMessages(fromBrowser, (received) => {
    hasSpoken = true;
    const message = received as Message;
    if (message.id === undefined) {
      const key = `${message.method} ${message.sessionId}`;
      for (const listener of listeners.get(key) ?? []) {
        try {
          listener(message.params as never);
        } catch (error) {
          console.error(`[browser] ${message.method}:`, error); // the messages after it still count
        }
      }
      return;
    }
    const request = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.error) request?.reject(new Error(message.error.message));
    else request?.resolve(message.result as never);
  });

  const session = (sessionId?: string): Session => ({
    send(method, params) {
      return new Promise((resolve, reject) => {
        if (hasEnded) return reject(new Error('The browser has ended'));
        const id = ++lastId;
        waiting.set(id, { sessionId, resolve, reject });
        toBrowser.write(encodeMessage({ id, method, params: params ?? {}, sessionId }));
      });
    },
    on(event, listener) {
      const key = `${event} ${sessionId}`;
      listeners.set(key, [...(listeners.get(key) ?? []), listener]);
    },
  });

  // The browser leaves unanswered what a page was asked that has gone.
  session().on('Target.detachedFromTarget', ({ sessionId }) => {
    for (const [id, request] of waiting) {
      if (request.sessionId !== sessionId) continue;
      waiting.delete(id);
      request.reject(new Error('The page has gone'));
    }
    for (const key of listeners.keys()) if (key.endsWith(` ${sessionId}`)) listeners.delete(key);
  });

  const browser: Browser = {
    ...session(),
    session,
    ended,
    async close() {
      browser.send('Browser.close').catch(() => {});
      const timer = setTimeout(() => child.kill('SIGKILL'), 5000);
      await ended;
      clearTimeout(timer);
    },
  };
  return browser;
}

/** A page as the debugging protocol names it, with the session to speak with it. */
export interface Target {
  id: string;
  session: Session;
}

/** Its timers, canvases and recorders run at full pace, though nobody ever sees it. */
export async function openHiddenPage(browser: Browser, url: string): Promise<Target> {
  const options = { url, hidden: true, background: true };
  const { targetId } = await browser.send('Target.createTarget', options);
  const attached = await browser.send('Target.attachToTarget', { targetId, flatten: true });
  return { id: targetId, session: browser.session(attached.sessionId) };
}

/** ORBELO_BROWSER names another program than the ones that are looked for. */
export function findBrowser(): string {
  const named = process.env.ORBELO_BROWSER;
  const found = named ? [named].find(isProgram) : usualPlaces().find(isProgram);
  if (found) return found;
  throw new Error(
    named
      ? `ORBELO_BROWSER names no program: ${named}`
      : `Orbelo shows its windows with Chromium, Chrome or Edge, and found none of them. ${INSTALL_HINT}`,
  );
}

const INSTALL_HINT =
  process.platform === 'linux'
    ? 'Install one with: sudo apt-get install chromium'
    : 'Install one of them, or name the program in ORBELO_BROWSER.';

function usualPlaces(): string[] {
  if (process.platform === 'darwin') {
    return ['Chromium', 'Google Chrome', 'Microsoft Edge'].map(
      (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
    );
  }
  if (process.platform === 'win32') {
    const roots = ['ProgramFiles', 'ProgramFiles(x86)', 'LocalAppData'].flatMap(
      (name) => process.env[name] ?? [],
    );
    return [
      'Chromium\\Application\\chrome.exe',
      'Google\\Chrome\\Application\\chrome.exe',
      'Microsoft\\Edge\\Application\\msedge.exe',
    ].flatMap((program) => roots.map((root) => join(root, program)));
  }
  const names = [
    'chromium',
    'chromium-browser',
    'google-chrome',
    'google-chrome-stable',
    'microsoft-edge',
    'microsoft-edge-stable',
  ];
  const folders = (process.env.PATH ?? '').split(delimiter);
  return names.flatMap((name) => folders.map((folder) => join(folder, name)));
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** The browser's maker would hear of every start: of an account, of updates and of models for typing. */
const UNHEARD_HOSTS = [
  'accounts.google.com',
  'clients2.google.com',
  'update.googleapis.com',
  'optimizationguide-pa.googleapis.com',
];

/** A proxy would look for them itself, whatever the rules for names say here. */
function unproxiedHosts(startPage: string): string {
  const { no_proxy, NO_PROXY } = process.env;
  const hosts = [no_proxy || NO_PROXY, new URL(startPage).host, ...UNHEARD_HOSTS];
  return hosts.filter(Boolean).join();
}

function browserArgs(options: BrowserOptions) {
  const { profile, headless, debugPort, startPage, hostRule, extraArgs } = options;
  const hostRules = UNHEARD_HOSTS.map((host) => `MAP ${host} ~NOTFOUND`);
  if (hostRule) hostRules.push(hostRule);
  return [
    '--remote-debugging-pipe=cbor',
    `--user-data-dir=${profile}`,
    `--app=${startPage}`,
    `--host-resolver-rules=${hostRules.join()}`,
    // The main window's size from the start, so that it doesn't change before the user's eyes.
    '--window-size=1200,800',
    '--no-first-run',
    '--no-default-browser-check',
    // Zooming needs the one small extension of `zoom.ts`.
    '--enable-unsafe-extension-debugging',
    '--disable-sync',
    '--disable-component-update',
    '--disable-background-networking',
    '--disable-breakpad',
    '--hide-crash-restore-bubble',
    // The browser would start a process in reserve just as the first window needs the processor.
    '--disable-features=Translate,MediaRouter,SpareRendererForSitePerProcess',
    // Nothing in this profile is secret; asking for the keyring would hold up the first window.
    '--password-store=basic',
    '--use-mock-keychain',
    // A recording window has to keep time behind other windows too.
    '--disable-background-timer-throttling',
    '--disable-renderer-backgrounding',
    '--disable-backgrounding-occluded-windows',
    '--autoplay-policy=no-user-gesture-required',
    // Without a window it would end at once, while the hidden one still hands over its recording.
    '--keep-alive-for-test',
    ...(headless ? ['--headless=new'] : []),
    // Else a bar above the page warns of the arguments here.
    '--test-type',
    // The browser's own walls don't work for root, as in a container.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...(debugPort === undefined ? [] : [`--remote-debugging-port=${debugPort}`]),
    ...extraArgs,
  ];
}

interface End {
  /** Requests that still wait are refused with it. */
  message: string;
  isInOrder: boolean;
}

function endOf(child: ChildProcess, program: string, options: BrowserOptions): Promise<End> {
  let lastWords = '';
  child.stderr!.setEncoding('utf8').on('data', (text: string) => {
    const address = /DevTools listening on (ws:\S+)/.exec(text)?.[1];
    if (address) options.onDebugAddress?.(address);
    lastWords = (lastWords + text).slice(-2000);
  });
  return new Promise((resolve) => {
    child.once('error', ({ message }) =>
      resolve({ message: `${program} could not be started: ${message}`, isInOrder: false }),
    );
    child.once('exit', async (code, signal) => {
      // What it said last may come after its end, and its own children can hold the line open.
      if (code !== 0) await Promise.race([once(child.stderr!, 'end'), delay(200)]);
      const message = browserFault(options.profile, `${signal ?? `code ${code}`}\n${lastWords}`);
      resolve({ message, isInOrder: code === 0 });
    });
  });
}

interface Message {
  id?: number;
  method?: string;
  params?: unknown;
  sessionId?: string;
  result?: unknown;
  error?: { message: string };
}
