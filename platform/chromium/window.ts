import type { Protocol } from 'devtools-protocol';
import type { AppWindow, Bounds, WindowEvents, WindowOptions } from '../index';
import { isSameDocument, pageAddress } from '../pageAddress';
import type { Browser, Target } from './browser';
import type { CaughtWindow } from './caughtWindow';
import { crashCounter, wantsAnotherTry } from './crashes';
import { leaveFirstAddress } from './firstAddress';
import { formatLocale } from './locale';
import { joinPage, noteOrigins, type Page } from './page';
import { answerPage, hearPage } from './requests';
import { pictureOf } from './screens';
import { findSourceId } from './sourceId';
import { applyWindowHints, shapeWindow } from './windowHints';
import { hasXDisplay } from './x11Display';
import { setPageZoom } from './zoom';

/** What every window needs of the browser that shows it. */
export interface Host {
  browser: Browser;
  profile: string;
  headless: boolean;
  /** Neither a user nor a test is there to answer the page's `confirm`. */
  unattended: boolean;
}

/** What a page says of its window. */
export interface WindowState {
  focused: boolean;
  /** Nobody can see it, which stands for minimised. */
  hidden: boolean;
}

export type Size = Pick<Bounds, 'width' | 'height'>;

interface Opened {
  host: Host;
  target: Target;
  /** Out of sight until its page is there; null when it was seen from the start. */
  caught: CaughtWindow | null;
}

type Listener = (...args: never[]) => void;

/** Usable at once; what is asked of it waits until the browser has opened it. */
export class ChromiumWindow implements AppWindow {
  readonly id = ++lastId;
  readonly query: Readonly<Record<string, string>>;
  readonly page: Promise<Page>;
  /** The only document that ever loads in it. */
  readonly url: string;
  isFocused = false;

  private readonly opened: Promise<Opened>;
  /** Hidden windows have no place on the screen. */
  private readonly windowId: Promise<number | null>;
  /** What lay behind a window that should be transparent. */
  private readonly backdrop: Promise<Buffer | null>;
  private readonly listeners = new Map<string, Set<Listener>>();
  /** Its page keeps crashing, and the user is asked what to do. */
  private isGivenUp = false;
  private isHidden = false;
  private isReleased = false;
  private hasEnded = false;
  private zoomFactor = 1;
  private sourceId: Promise<string | null> | null = null;

  constructor(
    readonly options: WindowOptions,
    openTarget: (window: ChromiumWindow) => Promise<Opened>,
  ) {
    this.query = options.query;
    this.url = pageAddress(options.query);
    this.backdrop = backdropOf(options);
    this.opened = this.backdrop.then(() => openTarget(this));
    this.windowId = this.opened.then(async ({ host, target }) => {
      if (options.hidden) return null;
      const place = await host.browser.send('Browser.getWindowForTarget', { targetId: target.id });
      return place.windowId;
    });
    this.windowId.catch(ignore); // it has gone already
    this.page = this.opened.then(({ target }) =>
      joinPage(target, {
        answer: (name, value) => answerPage(name, value, this),
        hear: (name, value) => hearPage(name, value, this),
        console: (message) => this.emit('console', message),
      }),
    );
    this.page.catch(ignore); // load() tells
    this.load().catch((error) => {
      if (!this.hasEnded) console.error(`[window ${this.id}] could not be opened: ${error}`);
      this.end();
    });
  }

  private async load(): Promise<void> {
    const { host, target } = await this.opened;
    const page = await this.page;
    const { session } = target;
    const { hidden, x, y, width, height } = this.options;
    if (!hidden) {
      void this.setWindow({ left: x, top: y, width, height });
      if (x === undefined && !host.headless) this.fitIntoScreen(session).catch(ignore);
      if (needsHints(this.options) && !host.headless) await this.applyHints();
    }
    const keepsCrashing = crashCounter();
    session.on('Inspector.targetCrashed', () => {
      if (keepsCrashing()) {
        void this.giveUpPage();
        return;
      }
      console.error(`[window ${this.id}] its page has crashed and is loaded again`);
      this.reload();
    });
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      const isLeaving = type === 'beforeunload';
      if (!isLeaving && !host.unattended) return;
      session.send('Page.handleJavaScriptDialog', { accept: false }).catch(ignore);
      if (isLeaving) this.emit('stays-open', () => this.close());
    });
    const locale = formatLocale();
    // The browser itself knows only the few languages it was installed with.
    if (locale) session.send('Emulation.setLocaleOverride', { locale }).catch(ignore);
    const color = colorOf(this.options.backgroundColor);
    if (color) session.send('Emulation.setDefaultBackgroundColorOverride', { color }).catch(ignore);

    const { url } = this;
    let hasLoaded = false;
    session.on('Page.frameNavigated', ({ frame }) => {
      if (!hasLoaded || this.isGivenUp || frame.parentId || frame.unreachableUrl) return;
      // Blank and made-up documents load without a request that could be refused.
      if (isSameDocument(frame.url, url)) this.emit('reloaded');
      else session.send('Page.navigate', { url }).catch(ignore);
    });
    session.on('Page.loadEventFired', () => {
      if (!page.isOurs()) return; // the blank page before it loads too
      hasLoaded = true;
      leaveFirstAddress();
      noteOrigins(session);
      if (this.zoomFactor !== 1) this.setZoom(this.zoomFactor); // a loaded page starts without
      void page
        .whenThere()
        .then(() => this.reveal(page))
        .then(() => this.emit('ready-to-show'));
    });
    const { errorText } = await session.send('Page.navigate', { url });
    if (errorText) this.emit('load-failed', { code: -2, description: errorText, url });
  }

  show({ activate = true }: { activate?: boolean } = {}): void {
    this.restore();
    if (activate) this.focus();
  }

  hide(): void {
    void this.setWindow({ windowState: 'minimized' });
  }

  focus(): void {
    this.page.then((page) => page.send('Page.bringToFront')).catch(ignore);
  }

  restore(): void {
    if (this.isMinimized()) void this.setWindow({ windowState: 'normal' });
  }

  isMinimized(): boolean {
    return this.isHidden && !this.options.hidden;
  }

  isDestroyed(): boolean {
    return this.hasEnded;
  }

  close(): void {
    this.opened
      .then(({ host, target }) => host.browser.send('Target.closeTarget', { targetId: target.id }))
      .catch(ignore);
  }

  setBounds({ x, y, width, height }: Partial<Bounds>): void {
    void this.setWindow({ left: x, top: y, width, height }).then(async () => {
      if (this.options.edgeWidth) await this.shape();
    });
  }

  async bounds(): Promise<Bounds> {
    const { host } = await this.opened;
    const windowId = await this.windowId;
    const { x = 0, y = 0, width, height } = this.options;
    if (windowId === null) return { x, y, width, height };
    const { bounds } = await host.browser.send('Browser.getWindowBounds', { windowId });
    return {
      x: bounds.left ?? x,
      y: bounds.top ?? y,
      width: bounds.width ?? width,
      height: bounds.height ?? height,
    };
  }

  setZoom(factor: number): void {
    this.zoomFactor = factor;
    this.opened
      .then(async ({ host }) => {
        const windowId = await this.windowId;
        if (windowId !== null) await setPageZoom(host, windowId, factor);
      })
      .catch((error) => console.error(`[window ${this.id}] could not be zoomed: ${error}`));
  }

  zoom(): number {
    return this.zoomFactor;
  }

  reload(): void {
    this.page.then((page) => page.send('Page.reload')).catch(ignore);
  }

  openDeveloperTools(): void {
    this.opened
      .then(({ host, target }) => host.browser.send('Target.openDevTools', { targetId: target.id }))
      .catch((error) => console.error(`[window ${this.id}] no developer tools: ${error}`));
  }

  captureSourceId(): Promise<string | null> {
    this.sourceId ??= this.opened.then(async ({ host, caught }) => {
      if (this.options.hidden || host.headless) return null;
      return caught ? `window:${caught.id}:0` : findSourceId(await this.page);
    });
    return this.sourceId;
  }

  /** Null where the windows don't belong to an X server. */
  async xWindow(): Promise<number | null> {
    const sourceId = await this.captureSourceId();
    return sourceId && hasXDisplay() ? Number(sourceId.split(':')[1]) : null;
  }

  send(wireName: string, value?: unknown): void {
    this.page.then((page) => page.tell(wireName, value)).catch(ignore);
  }

  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void) {
    const entry: Listener = (...args) => listener(...(args as unknown as WindowEvents[E]));
    const all = this.listeners.get(event) ?? new Set();
    this.listeners.set(event, all.add(entry));
    return () => void all.delete(entry);
  }

  emit<E extends keyof WindowEvents>(event: E, ...args: WindowEvents[E]): void {
    for (const listener of this.listeners.get(event) ?? []) listener(...(args as never[]));
  }

  setState({ focused, hidden }: WindowState): void {
    const isRestored = this.isMinimized() && !hidden;
    this.isHidden = hidden;
    // Some window managers give it the keyboard before the browser listens, and the page stays deaf.
    if (isRestored && this.options.frame !== false)
      setTimeout(() => this.isFocused || this.focus(), 200);
    if (focused === this.isFocused) return;
    this.isFocused = focused;
    this.emit(focused ? 'focus' : 'blur');
  }

  keepMinimumSize({ width, height }: Size): void {
    const { minWidth = 0, minHeight = 0 } = this.options;
    if (width < minWidth || height < minHeight)
      this.setBounds({ width: Math.max(width, minWidth), height: Math.max(height, minHeight) });
  }

  /** The window has gone, whoever closed it. */
  end(): void {
    if (this.hasEnded) return;
    this.hasEnded = true;
    this.isFocused = false;
    this.page.then((page) => page.end()).catch(ignore);
    this.opened.then(({ caught }) => this.isReleased || caught?.forget()).catch(ignore);
    this.emit('closed');
  }

  /** Where nobody can be asked it gets another chance later: a recording may need this window. */
  private async giveUpPage(): Promise<void> {
    const { host, target } = await this.opened;
    if (host.unattended || this.options.hidden || this.options.frame === false) {
      console.error(`[window ${this.id}] its page keeps crashing and is loaded again in a minute`);
      setTimeout(() => this.reload(), 60_000).unref();
      return;
    }
    console.error(`[window ${this.id}] its page keeps crashing and is not loaded again`);
    this.isGivenUp = true;
    const isWanted = await wantsAnotherTry(target.session).catch(() => false);
    this.isGivenUp = false;
    if (isWanted) target.session.send('Page.navigate', { url: this.url }).catch(ignore);
    else this.close();
  }

  /** On a small screen the lower end of the window would be out of reach. */
  private async fitIntoScreen(session: Target['session']): Promise<void> {
    const { result } = await session.send('Runtime.evaluate', {
      expression: '[screen.availWidth, screen.availHeight]',
      returnByValue: true,
    });
    const [width, height] = result.value;
    if (width < this.options.width || height < this.options.height)
      await this.setWindow({ windowState: 'maximized' });
  }

  private async reveal(page: Page): Promise<void> {
    const backdrop = await this.backdrop;
    if (backdrop) await page.ask('window:backdrop', backdrop).catch(ignore);
    await this.shape();
    const { caught } = await this.opened;
    if (!caught || this.isReleased) return;
    this.isReleased = true;
    const isManaged = this.options.focusable !== false;
    await caught.release(isManaged).catch(ignore); // closed meanwhile
    if (isManaged) await this.applyHints(); // the window manager has only just met it
  }

  private async shape(): Promise<void> {
    const { edgeWidth, clickThrough } = this.options;
    if (!edgeWidth && !clickThrough) return;
    const xWindow = await this.xWindow();
    if (xWindow) await shapeWindow(xWindow, this.options).catch(ignore);
  }

  private async applyHints(): Promise<void> {
    const xWindow = await this.xWindow();
    if (xWindow) await applyWindowHints(xWindow, this.options);
  }

  private async setWindow(bounds: Protocol.Browser.Bounds): Promise<void> {
    try {
      const { host } = await this.opened;
      const windowId = await this.windowId;
      if (windowId !== null)
        await host.browser.send('Browser.setWindowBounds', { windowId, bounds });
    } catch {
      // closed meanwhile
    }
  }
}

let lastId = 0;

function needsHints(options: WindowOptions): boolean {
  const { frame, focusable, alwaysOnTop, skipTaskbar, visibleOnAllWorkspaces } = options;
  const { clickThrough, edgeWidth } = options;
  return (
    frame === false ||
    focusable === false ||
    !!(alwaysOnTop || skipTaskbar || visibleOnAllWorkspaces || clickThrough || edgeWidth)
  );
}

/** What a window that should be transparent shows behind its page: the screen as it is just before. */
async function backdropOf(options: WindowOptions): Promise<Buffer | null> {
  const { transparent, edgeWidth, x, y, width, height } = options;
  if (!transparent || edgeWidth || x === undefined || y === undefined) return null;
  return pictureOf({ x, y, width, height }).catch(() => null);
}

/** "#rrggbb" */
function colorOf(text?: string): Protocol.DOM.RGBA | null {
  const [r, g, b] = text?.match(/[\da-f]{2}/gi)?.map((part) => Number.parseInt(part, 16)) ?? [];
  return r === undefined || g === undefined || b === undefined ? null : { r, g, b };
}

function ignore(): void {}
