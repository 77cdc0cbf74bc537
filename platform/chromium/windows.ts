import type { AppWindow, WindowOptions, Windows } from '../index';
import { PAGE_ORIGIN } from '../pageNames';
import { interceptRequests } from './addresses';
import type { Browser } from './browser';
import type { Page } from './page';
import { hearPages } from './requests';
import { ChromiumWindow } from './window';

export const windows: Windows = {
  open(options) {
    const window = new ChromiumWindow(options, async (window) => {
      const { browser, bridgeScript } = await running;
      const target = await inTurn(() => openTarget(browser, options));
      windowsByTarget.set(target.id, window);
      return { browser, bridgeScript, target };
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

/** A page as the debugging protocol names it, and the session to speak with it. */
export interface Target {
  id: string;
  session: string;
}

const openWindows: ChromiumWindow[] = [];
const windowsByTarget = new Map<string, ChromiumWindow>();
/** Windows that a page opened past our own script; each is closed once it says where it wants to go. */
const strangers = new Set<string>();

let setRunning: (running: { browser: Browser; bridgeScript: string }) => void;
const running = new Promise<Parameters<typeof setRunning>[0]>((resolve) => {
  setRunning = resolve;
});

/** The browser starts with one window, which the first one asked for takes over. */
let startTarget: Promise<Target> | null = null;
let expected: { type: string; take: (target: Target) => void } | null = null;
let lastOpening: Promise<unknown> = Promise.resolve();

/** Called once, as soon as the browser is being started. */
export async function serveWindows(browser: Browser, bridgeScript: string): Promise<void> {
  hearPages('window:state', (state: { focused: boolean; hidden: boolean }, from) =>
    (from as ChromiumWindow).setState(state),
  );
  hearPages('window:foreignAddress', (url: string, from) =>
    (from as ChromiumWindow).emit('foreign-address', url),
  );

  startTarget = nextTarget('page');
  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, type, url } }) => {
    if (expected?.type === type) {
      expected.take({ id: targetId, session: sessionId });
      expected = null;
      return;
    }
    browser.session(sessionId).send('Runtime.runIfWaitingForDebugger').catch(ignore);
    if (type !== 'page' || url.startsWith('devtools:')) return;
    strangers.add(targetId);
    setTimeout(() => closeStranger(browser, targetId), 1000);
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
      isOwnPage: (frameId) => windowsByTarget.has(frameId),
      refuseDocument(frameId, url) {
        const isStranger = strangers.has(frameId);
        const window = isStranger ? openWindows[0] : windowsByTarget.get(frameId);
        if (isStranger) closeStranger(browser, frameId);
        window?.emit('foreign-address', url);
        return isStranger || !!window;
      },
    }),
    browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }, { type: 'other' }],
    }),
    browser.send('Browser.grantPermissions', {
      origin: PAGE_ORIGIN,
      permissions: [
        'audioCapture',
        'videoCapture',
        'notifications',
        'clipboardReadWrite',
        'clipboardSanitizedWrite',
      ],
    }),
  ]);
  setRunning({ browser, bridgeScript });
}

async function openTarget(browser: Browser, options: WindowOptions): Promise<Target> {
  const { hidden, width, height, x, y } = options;
  if (hidden) {
    const target = nextTarget('other');
    await browser.send('Target.createTarget', { url: 'about:blank', hidden, background: true });
    return target;
  }
  if (startTarget) {
    const target = startTarget;
    startTarget = null;
    return target;
  }
  const opener = [...windowsByTarget.values()].find((window) => !window.options.hidden);
  if (!opener) throw new Error('a further window needs one that is open');
  const page = await opener.page;
  const place = x === undefined || y === undefined ? '' : `,left=${x},top=${y}`;
  const target = nextTarget('page');
  await page.ask('window:open', `popup,noopener,width=${width},height=${height}${place}`, {
    userGesture: true,
  });
  return target;
}

/** Nothing else tells which new page belongs to which request, so windows open one after another. */
function inTurn<T>(opening: () => Promise<T>): Promise<T> {
  const result = lastOpening.then(opening);
  lastOpening = result.catch(ignore);
  return result;
}

function nextTarget(type: string): Promise<Target> {
  return new Promise((take) => {
    expected = { type, take };
  });
}

function closeStranger(browser: Browser, targetId: string): void {
  if (strangers.delete(targetId)) browser.send('Target.closeTarget', { targetId }).catch(ignore);
}

function ignore(): void {}
