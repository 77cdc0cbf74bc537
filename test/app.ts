import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Locator, type Page } from 'playwright-core';
import { PAGE_RECEIVER } from '../platform/pageNames';
import type { EventName, EventPayload } from '../shared/events';
import { wireEvent } from '../shared/wire';

export interface AppOptions {
  env?: Record<string, string>;
  args?: string[];
  /** Another main script than the program's own. */
  script?: string;
  /** Kept when the program stops; without it each start gets a folder of its own that is removed. */
  userData?: string;
  /** Further arguments for the browser, such as a sound file as the microphone. */
  browserArgs?: string[];
}

export interface RunningApp {
  /** The main window's page. */
  window: Page;
  /** Its context holds the pages of all visible windows. */
  browser: Browser;
  main: ChildProcess;
  userData: string;
  /** What the main process has written to standard error so far. */
  log(): string;
  /** Ends it as a user would: by closing the main window. */
  stop(): Promise<void>;
}

const APP = fileURLToPath(new URL('..', import.meta.url));

/** Starts the built program without a screen and waits until its main window shows the page. */
export async function startApp(options: AppOptions = {}): Promise<RunningApp> {
  const userData = options.userData ?? (await mkdtemp(join(tmpdir(), 'orbelo-app-')));
  const script = options.script ?? join(APP, 'dist/main/index.js');
  const main = spawn(process.execPath, [script, ...(options.args ?? [])], {
    stdio: ['ignore', 'ignore', 'pipe'],
    env: {
      ...process.env,
      ORBELO_USER_DATA: userData,
      ORBELO_HEADLESS: '1',
      ORBELO_DEBUG_PORT: '0',
      ORBELO_BROWSER_ARGS: (options.browserArgs ?? []).join(' '),
      ...options.env,
    },
  });
  const ended = once(main, 'exit');
  let log = '';
  main.stderr.setEncoding('utf8').on('data', (text: string) => {
    log += text;
  });

  try {
    const address = await waitFor(() => /^\[debug\] (ws:\S+)/m.exec(log)?.[1], ended);
    const browser = await chromium.connectOverCDP(address);
    const window = await waitFor(() => browser.contexts()[0]!.pages().find(isMainWindow), ended);
    await window.waitForLoadState();
    return {
      window,
      browser,
      main,
      userData,
      log: () => log,
      async stop() {
        await window.close().catch(() => {});
        await ended;
        await browser.close();
        if (!options.userData) await rm(userData, { recursive: true, force: true });
      },
    };
  } catch (error) {
    main.kill('SIGKILL');
    throw new Error(`${error}\n${log}`);
  }
}

/** Tells one window what the main process would tell all of them. */
export function tellWindow<E extends EventName>(
  page: Page,
  name: E,
  value: EventPayload<E>,
): Promise<void> {
  const message = JSON.stringify({ kind: 'tell', name: wireEvent(name), value });
  return page.evaluate(`${PAGE_RECEIVER}(${JSON.stringify(`.${message}`)})`);
}

/** Of the sidebar's list; without a title all of them. */
export function sessionRow(page: Page, title = ''): Locator {
  return page
    .getByRole('list', { name: 'sessions' })
    .getByRole('button')
    .filter({ hasText: title });
}

/** Answers the system's file chooser, which opens with `press`. Playwright's own way gives no path. */
export async function chooseFile(
  page: Page,
  path: string,
  press: () => Promise<void>,
): Promise<void> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Page.enable');
  await devTools.send('Page.setInterceptFileChooserDialog', { enabled: true });
  const chooser = new Promise<{ backendNodeId?: number }>((resolve) =>
    devTools.once('Page.fileChooserOpened', resolve),
  );
  await press();
  const { backendNodeId } = await chooser;
  await devTools.send('DOM.setFileInputFiles', { files: [path], backendNodeId });
  await devTools.detach();
}

function isMainWindow(page: Page): boolean {
  const { origin, searchParams } = new URL(page.url());
  const isSideWindow = ['capture', 'hud', 'overlay', 'recordingBorder'].some((role) =>
    searchParams.has(role),
  );
  return origin === 'https://orbelo.invalid' && !isSideWindow;
}

async function waitFor<T>(find: () => T | undefined, ended: Promise<unknown>): Promise<T> {
  let hasEnded = false;
  ended.then(() => {
    hasEnded = true;
  });
  for (;;) {
    const found = find();
    if (found !== undefined) return found;
    if (hasEnded) throw new Error('Orbelo ended before its window was there');
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
}
