import { spawn } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { BUILD } from '../../shared/build';
import type { App, AppEvents } from '../index';
import { type Browser, startBrowser } from './browser';
import { firstAddress } from './firstAddress';
import { leaveHandOver, takeHandOvers, wasLeftSince } from './handOver';
import { registerLinkHandler } from './linkHandler';
import { lockFile, releaseLocks } from './lock';
import { appFolder, developerSetting, isPackaged, userDataFolder } from './paths';
import { claimProfile } from './profile';
import { prepareSecureStorage } from './secureStorage';
import { serveWindows } from './windows';

type Listener = (...args: never[]) => unknown;

const listeners = new Map<keyof AppEvents, Listener[]>();
let name = 'Orbelo';
let browser: Browser | null = null;
let browserEngine = '';
let isOnlyInstance = false;
let sharesUserData = false;
let stopHearing: (() => void) | null = null;
let isQuitting = false;
let startsAgain = false;

export const app: App = {
  setName(value) {
    name = value;
  },
  get name() {
    return name;
  },
  version: BUILD.version,
  isPackaged,
  args: process.argv.slice(2),
  userDataPath: () => userDataFolder(name),
  sharesUserData: () => sharesUserData,
  appPath: () => appFolder,
  resourcesPath: () => join(appFolder, 'resources'),
  tempPath: tmpdir,
  locale: () => preferredLanguages()[0] ?? 'en',
  preferredLanguages,
  versions: () => ({ shell: BUILD.version, browserEngine, scriptRuntime: process.versions.node }),
  requestSingleInstanceLock() {
    if (isOnlyInstance) return true;
    const folder = app.userDataPath();
    mkdirSync(folder, { recursive: true });
    isOnlyInstance = lockFile(join(folder, 'instance.lock'));
    if (!isOnlyInstance)
      leaveHandOver(join(folder, 'hand-over'), {
        args: [...app.args],
        workingFolder: process.cwd(),
      });
    return isOnlyInstance;
  },
  registerAsHandlerOf: (scheme) =>
    registerLinkHandler(scheme, name, [process.execPath, process.argv[1]!]),
  start() {
    startWindows().catch((error) => {
      if (isQuitting) return;
      console.error(error instanceof Error ? error.message : error);
      process.exit(1);
    });
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, app.quit);
    return prepareSecureStorage();
  },
  quit() {
    if (isQuitting) return;
    isQuitting = true;
    void quit();
  },
  relaunch() {
    startsAgain = true;
  },
  on(event, listener) {
    const entry: Listener = (...args) => listener(...(args as never));
    listeners.set(event, [...(listeners.get(event) ?? []), entry]);
    if (event === 'second-instance' && isOnlyInstance) hearSecondInstances();
    return () => {
      const rest = (listeners.get(event) ?? []).filter((other) => other !== entry);
      listeners.set(event, rest);
    };
  },
};

/** Settles when every listener's work is done. One that fails doesn't keep the others from theirs. */
async function emit<E extends keyof AppEvents>(event: E, ...args: AppEvents[E]): Promise<void> {
  const work = (listeners.get(event) ?? []).map(async (listener) => listener(...(args as never[])));
  for (const result of await Promise.allSettled(work))
    if (result.status === 'rejected') console.error(`[app] ${event}: ${result.reason}`);
}

function hearSecondInstances(): void {
  stopHearing ??= takeHandOvers(
    join(app.userDataPath(), 'hand-over'),
    ({ args, workingFolder }) => {
      void emit('second-instance', args, workingFolder);
    },
  );
}

async function startWindows(): Promise<void> {
  const { profile, isFirst } = await claimProfile(app.userDataPath());
  sharesUserData = !isFirst;
  const debugPort = developerSetting('ORBELO_DEBUG_PORT');
  const headless = developerSetting('ORBELO_HEADLESS') === '1';
  const { startPage, hostRule } = await firstAddress();
  browser = startBrowser({
    profile,
    headless,
    debugPort: debugPort === undefined ? undefined : Number(debugPort),
    onDebugAddress: (address) => console.error(`[debug] ${address}`),
    startPage,
    hostRule,
    extraArgs: [
      `--class=${name}`, // the desktop lists the windows under this name
      ...(developerSetting('ORBELO_BROWSER_ARGS')?.split(/\s+/).filter(Boolean) ?? []),
    ],
  });
  const startedAt = performance.now();
  void browser.ended.then((fault) => {
    if (isQuitting || fault === null || performance.now() - startedAt < STEADY_MS) return;
    console.error(`[app] starts again: ${fault}`);
    app.relaunch();
    app.quit();
  });
  const version = browser.send('Browser.getVersion');
  await serveWindows({
    browser,
    profile,
    headless,
    unattended: headless && debugPort === undefined,
  });
  browserEngine = (await version).product;
}

const PATIENCE_MS = 5000;
/** A browser that crashes sooner than this would do so for ever. */
const STEADY_MS = 20_000;

async function quit(): Promise<void> {
  const startedAt = Date.now();
  stopHearing?.();
  await Promise.race([emit('before-quit'), delay(PATIENCE_MS)]);
  await browser?.close();
  await Promise.race([emit('will-quit'), delay(PATIENCE_MS)]);
  // A user who opened the program again while it was ending would see nothing happen.
  const isWanted = isOnlyInstance && wasLeftSince(join(app.userDataPath(), 'hand-over'), startedAt);
  if (startsAgain || isWanted) {
    releaseLocks();
    const [program, ...args] = isWanted ? process.argv.slice(0, 2) : process.argv;
    spawn(program!, args, { detached: true, stdio: 'ignore' }).unref();
  }
  process.exit(0);
}

function preferredLanguages(): string[] {
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env;
  const named = [...(LANGUAGE ?? '').split(':'), LC_ALL || LC_MESSAGES || LANG || ''];
  const languages = named
    .map((text) => text.replace(/[.@].*/, '').replace('_', '-'))
    .filter((language) => language !== '' && language !== 'C' && language !== 'POSIX');
  if (languages.length > 0 || process.platform === 'linux') return [...new Set(languages)];
  return [Intl.DateTimeFormat().resolvedOptions().locale];
}
