import { setTimeout as delay } from 'node:timers/promises';
import type { AppWindow, WindowOptions, Windows } from '../index';
import { isSameDocument, PAGE_ORIGIN } from '../pageAddress';
import type { ShownMessage } from '../shownDialogs';
import { interceptRequests, isServed } from './addresses';
import { askInBlankPage } from './blankPage';
import { type Browser, openHiddenPage, type Target } from './browser';
import { type CaughtWindow, catchNextWindow } from './caughtWindow';
import type { Page } from './page';
import { hearPages } from './requests';
import { ChromiumWindow, type Host, type Size, type WindowState } from './window';

export const windows: Windows = {
  open(options) {
    const window = new ChromiumWindow(options, async (window) => {
      const host = await running;
      const opened = await inTurn(() => openTarget(host, options));
      windowsByTarget.set(opened.target.id, window);
      return { host, ...opened };
    });
    openWindows.push(window);
    window.on('closed', () => openWindows.splice(openWindows.indexOf(window), 1));
    return window;
  },
  all: () => [...openWindows],
  focused: () => openWindows.find((window) => window.isFocused) ?? null,
};

/** The page behind a window, for the rest of the layer. */
export function pageOf(window: AppWindow): Promise<Page> {
  return (window as ChromiumWindow).page;
}

/** Whether the user works in this window: it has a title bar, and a menu. */
export function isFramed(window: AppWindow): boolean {
  const { frame, hidden } = (window as ChromiumWindow).options;
  return frame !== false && !hidden;
}

/** Where something is shown to the user: the given window, else the one in front, else the oldest. */
export function framedWindow(wanted?: AppWindow | null): ChromiumWindow | null {
  const open = openWindows.filter(isFramed);
  return (
    open.find((window) => window === wanted) ?? open.find((w) => w.isFocused) ?? open[0] ?? null
  );
}

/** Asks the page as the browser does before it closes a window. One that doesn't answer has nothing to keep. */
export async function holdsUnsaved(window: AppWindow): Promise<boolean> {
  const expression = "dispatchEvent(new Event('beforeunload', { cancelable: true }))";
  const answer = pageOf(window).then((page) => page.send('Runtime.evaluate', { expression }));
  const leaves = answer.then(({ result }) => result.value !== false);
  return !(await Promise.race([leaves.catch(() => true), delay(1000, true)]));
}

/** Before the first window opens, a message can be shown in the one that the browser starts with. */
export function askInStartWindow(message: ShownMessage): Promise<unknown> {
  return inTurn(async () => {
    await running;
    if (!startTarget) throw new Error('no window is open');
    return askInBlankPage((await startTarget).session, message);
  });
}

const openWindows: ChromiumWindow[] = [];
const windowsByTarget = new Map<string, ChromiumWindow>();
/** Windows that a page opened past our own script; each is closed once it says where it wants to go. */
const strangers = new Set<string>();

let setRunning: (host: Host) => void;
const running = new Promise<Host>((resolve) => {
  setRunning = resolve;
});

/** The browser starts with one window, which the first one asked for takes over. */
let startTarget: Promise<Target> | null = null;
let takeNextPage: ((page: Target) => void) | null = null;
let lastOpening: Promise<unknown> = Promise.resolve();

/** Called once, as soon as the browser is being started. */
export async function serveWindows(host: Host): Promise<void> {
  const { browser } = host;
  hear('window:state', (window, state: WindowState) => window.setState(state));
  hear('window:resized', (window, size: Size) => window.keepMinimumSize(size));
  hear('window:foreignAddress', handOver);

  startTarget = nextPage();
  let isFirst = true;
  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const { targetId, type, url, openerId } = targetInfo;
    if (type !== 'page' || url.startsWith('devtools:')) return;
    const isBrowsersOwn = !isFirst && !openerId;
    isFirst = false;
    if (isBrowsersOwn) {
      // Such as its history: its keys work while its search field has the focus.
      browser.send('Target.closeTarget', { targetId }).catch(ignore);
    } else if (takeNextPage) {
      takeNextPage({ id: targetId, session: browser.session(sessionId) });
      takeNextPage = null;
    } else {
      strangers.add(targetId);
      setTimeout(() => closeStranger(browser, targetId), 1000);
    }
  });
  browser.on('Target.detachedFromTarget', ({ targetId }) => {
    windowsByTarget.get(targetId!)?.end();
    windowsByTarget.delete(targetId!);
  });
  browser.ended.then(() => {
    for (const window of [...openWindows]) window.end();
  });

  await Promise.all([
    interceptRequests(browser, {
      isWindow: (frameId) => windowsByTarget.has(frameId),
      admitsDocument(frameId, { url, method }) {
        if (strangers.has(frameId)) {
          closeStranger(browser, frameId);
          if (openWindows[0]) handOver(openWindows[0], url);
          return false;
        }
        const window = windowsByTarget.get(frameId);
        if (!window) return true; // a frame within a page, whose policy decides
        // Another query would give the window another role.
        if (method === 'GET' && isSameDocument(url, window.url)) return true;
        handOver(window, url);
        return false;
      },
    }),
    browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
      filter: [{ type: 'page' }],
    }),
  ]);
  setRunning(host);
  // An embedded page could put files on this computer; the application itself asks where to save.
  await browser.send('Browser.setDownloadBehavior', { behavior: 'deny' });
  await browser.send('Browser.grantPermissions', {
    origin: PAGE_ORIGIN,
    permissions: [
      'audioCapture',
      'videoCapture',
      'notifications',
      'clipboardReadWrite',
      'clipboardSanitizedWrite',
    ],
  });
}

/** The page wanted to go there, or to open it in a window. */
function handOver(window: ChromiumWindow, url: string): void {
  if (!isServed(url)) window.emit('foreign-address', url);
}

function hear(name: string, hearer: (window: ChromiumWindow, value: never) => void): void {
  hearPages(name, (value, from) => hearer(from as ChromiumWindow, value));
}

interface OpenedTarget {
  target: Target;
  /** Null when it is on the screen already. */
  caught: CaughtWindow | null;
}

async function openTarget(host: Host, options: WindowOptions): Promise<OpenedTarget> {
  const { hidden, frame, width, height, x, y } = options;
  if (hidden) return { target: await openHiddenPage(host.browser, 'about:blank'), caught: null };
  if (startTarget) {
    const target = await startTarget;
    startTarget = null;
    return { target, caught: null };
  }
  const opener = [...windowsByTarget.values()].find((window) => !window.options.hidden);
  if (!opener) throw new Error('a further window needs one that is open');
  const page = await opener.page;
  const place = x === undefined || y === undefined ? '' : `,left=${x},top=${y}`;
  const sibling = frame === false ? await opener.xWindow() : null;
  const next = sibling && (await catchNextWindow(sibling).catch(() => null));
  const target = nextPage();
  await page.ask('window:open', `popup,noopener,width=${width},height=${height}${place}`, {
    userGesture: true,
  });
  return { target: await target, caught: next ? await next.caught : null };
}

/** Nothing else tells which new page belongs to which request, so windows open one after another. */
function inTurn<T>(opening: () => Promise<T>): Promise<T> {
  const result = lastOpening.then(opening);
  lastOpening = result.catch(ignore);
  return result;
}

function nextPage(): Promise<Target> {
  return new Promise((take) => {
    takeNextPage = take;
  });
}

function closeStranger(browser: Browser, targetId: string): void {
  if (strangers.delete(targetId)) browser.send('Target.closeTarget', { targetId }).catch(ignore);
}

function ignore(): void {}
