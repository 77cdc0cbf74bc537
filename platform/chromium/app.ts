import { execFileSync, spawn } from 'node:child_process';
import { chmodSync, mkdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { BUILD } from '../../shared/build';
import { messageOf } from '../../shared/messageOf';
import type { App, AppEvents } from '../index';
import { type Browser, startBrowser } from './browser';
import { firstAddress } from './firstAddress';
import { preferredLanguages } from './locale';
import { releaseLocks } from './lock';
import { becomeOnlyInstance, takeHandOvers } from './onlyInstance';
import { keepPageFiles } from './pageFiles';
import { appFolder, developerSetting, isPackaged, userDataFolder } from './paths';
import { claimProfile } from './profile';
import { prepareSecureStorage } from './secureStorage';
import { folderFault } from './startFaults';
import { removeFoldersOfKilledStarts, temporaryFolder } from './temporaryFolder';
import { framedWindow, holdsUnsaved, serveWindows } from './windows';

type Listener = (...args: never[]) => unknown;

const listeners = new Map<keyof AppEvents, Listener[]>();
let name = 'Orbelo';
let browser: Browser | null = null;
let browserEngine = '';
let isOnlyInstance = false;
let sharesUserData = false;
let stopHearing: (() => void) | null = null;
let isEnding = false;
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
  tempPath: temporaryFolder,
  locale: () => preferredLanguages()[0] ?? 'en',
  preferredLanguages,
  versions: () => ({ shell: BUILD.version, browserEngine, scriptRuntime: process.versions.node }),
  async requestSingleInstanceLock() {
    if (isOnlyInstance) return true;
    const handOver = { args: [...app.args], workingFolder: process.cwd() };
    try {
      isOnlyInstance = await inUserData((folder) => becomeOnlyInstance(folder, handOver));
    } catch (error) {
      app.fail(messageOf(error));
    }
    return isOnlyInstance;
  },
  start() {
    startWindows().catch((error) => app.fail(messageOf(error)));
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, app.quit);
    return prepareSecureStorage();
  },
  quit: () => end(),
  fail: (reason) => end(reason),
  async restart() {
    const window = framedWindow();
    if (window && (await holdsUnsaved(window))) window.emit('stays-open', startAgain);
    else startAgain();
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
  stopHearing ??= takeHandOvers(app.userDataPath(), hasWindow, ({ args, workingFolder }) => {
    void emit('second-instance', args, workingFolder);
  });
}

/** The browser knows it first when the user closes the last one. */
async function hasWindow(): Promise<boolean> {
  const place = await framedWindow()
    ?.bounds()
    .catch(() => null);
  return !!place && !isEnding;
}

/** Makes the folder where it is missing. What fails is told in a sentence that names it. */
async function inUserData<T>(work: (folder: string) => Promise<T>): Promise<T> {
  const folder = app.userDataPath();
  try {
    // What the user records is for nobody else, also where everybody may look into the others' homes.
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const isOpen = (statSync(folder).mode & 0o077) !== 0;
    // A folder that a developer names may be there for more than this.
    if (isOpen && !developerSetting('ORBELO_USER_DATA')) chmodSync(folder, 0o700);
    return await work(folder);
  } catch (error) {
    throw new Error(folderFault(folder, messageOf(error)));
  }
}

async function startWindows(): Promise<void> {
  const { profile, isFirst } = await inUserData(claimProfile);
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
    if (isEnding || fault === null) return;
    if (performance.now() - startedAt < STEADY_MS) return app.fail(fault);
    console.error(`[app] starts again: ${fault}`);
    startAgain();
  });
  const version = browser.send('Browser.getVersion');
  await serveWindows({
    browser,
    profile,
    headless,
    unattended: headless && debugPort === undefined,
  });
  browserEngine = (await version).product;
  removeFoldersOfKilledStarts().catch((error) => console.error(`[temporary folder] ${error}`));
  if (isPackaged) setTimeout(() => void keepPageFiles().catch(() => {}), KEEP_AFTER_MS).unref();
}

/** The first picture comes first. */
const KEEP_AFTER_MS = 10_000;
const PATIENCE_MS = 5000;
/** What the user has changed is still being written, and a disk can be slow. */
const WRITING_MS = 30_000;
/** A browser that ends by itself sooner than this would do so for ever. */
const STEADY_MS = 20_000;

/** Every way out leads through here. Only the first reason counts: the others follow from it. */
function end(failure?: string): void {
  if (isEnding) return;
  isEnding = true;
  if (failure !== undefined) {
    console.error(failure);
    tellDesktop(failure);
    process.exitCode = 1;
  }
  void endInOrder();
}

function startAgain(): void {
  startsAgain = true;
  end();
}

async function endInOrder(): Promise<void> {
  stopHearing?.();
  await Promise.race([emit('before-quit'), delay(PATIENCE_MS)]);
  await browser?.close();
  await Promise.race([emit('will-quit'), delay(WRITING_MS)]);
  if (startsAgain) {
    releaseLocks();
    const [program, script] = process.argv;
    // Links and files among the arguments have been opened.
    const options = app.args.filter((arg) => arg.startsWith('-'));
    spawn(program!, [script!, ...options], { detached: true, stdio: 'ignore' }).unref();
  }
  process.exit();
}

/** Whoever started the program from the desktop sees nothing of what it prints. */
function tellDesktop(failure: string): void {
  if (process.platform !== 'linux' || !isPackaged) return;
  const [sentence] = failure.split('\n');
  try {
    execFileSync('notify-send', ['--app-name', name, name, sentence!], {
      stdio: 'ignore',
      timeout: 2000,
    });
  } catch {
    // not on every desktop
  }
}
