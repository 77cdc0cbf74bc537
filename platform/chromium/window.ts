import type { Protocol } from 'devtools-protocol';
import type { AppWindow, Bounds, WindowEvents, WindowOptions } from '../index';
import { PAGE_ORIGIN } from '../pageNames';
import type { Browser } from './browser';
import { joinPage, type Page } from './page';
import { answerPage, hearPage } from './requests';
import type { Target } from './windows';

type Listener = (...args: never[]) => void;

/** Usable at once; what is asked of it waits until the browser has opened it. */
export class ChromiumWindow implements AppWindow {
  readonly id = ++lastId;
  readonly query: Readonly<Record<string, string>>;
  readonly page: Promise<Page>;
  isFocused = false;

  private isHidden = false;
  private hasEnded = false;
  private zoomFactor = 1;
  private readonly listeners = new Map<string, Set<Listener>>();
  private readonly place: Promise<{ browser: Browser; target: Target; windowId?: number }>;

  constructor(
    readonly options: WindowOptions,
    openTarget: (
      window: ChromiumWindow,
    ) => Promise<{ browser: Browser; bridgeScript: string; target: Target }>,
  ) {
    this.query = options.query;
    const opened = openTarget(this);
    this.page = opened.then(({ browser, bridgeScript, target }) =>
      joinPage(browser.session(target.session), target.id, bridgeScript, {
        answer: (name, value) => answerPage(name, value, this),
        hear: (name, value) => hearPage(name, value, this),
        console: (message) => this.emit('console', message),
      }),
    );
    this.place = opened.then(async ({ browser, target }) => {
      if (options.hidden) return { browser, target };
      const { windowId } = await browser.send('Browser.getWindowForTarget', {
        targetId: target.id,
      });
      return { browser, target, windowId };
    });
    this.load().catch((error) => {
      if (!this.hasEnded) console.error(`[window ${this.id}] could not be opened: ${error}`);
      this.end();
    });
  }

  private async load(): Promise<void> {
    const { width, height, x, y } = this.options;
    const page = await this.page;
    this.setBounds({ width, height, x, y });
    const url = `${PAGE_ORIGIN}/${queryText(this.query)}`;
    const { errorText } = await page.send('Page.navigate', { url });
    if (errorText) this.emit('load-failed', { code: -2, description: errorText, url });
    page.on('Page.loadEventFired', () => this.emit('ready-to-show'));
  }

  show({ activate = true }: { activate?: boolean } = {}): void {
    this.restore();
    if (activate) this.focus();
  }

  hide(): void {
    this.setWindow({ windowState: 'minimized' });
  }

  focus(): void {
    this.command('Page.bringToFront');
  }

  restore(): void {
    if (this.isHidden) this.setWindow({ windowState: 'normal' });
  }

  isMinimized(): boolean {
    return this.isHidden && !this.options.hidden;
  }

  isDestroyed(): boolean {
    return this.hasEnded;
  }

  close(): void {
    this.place
      .then(({ browser, target }) => browser.send('Target.closeTarget', { targetId: target.id }))
      .catch(ignore);
  }

  setBounds({ x, y, width, height }: Partial<Bounds>): void {
    this.setWindow({ left: x, top: y, width, height });
  }

  async bounds(): Promise<Bounds> {
    const { browser, windowId } = await this.place;
    if (windowId === undefined) return { x: 0, y: 0, ...sizeOf(this.options) };
    const { bounds } = await browser.send('Browser.getWindowBounds', { windowId });
    return { x: bounds.left ?? 0, y: bounds.top ?? 0, ...sizeOf(bounds) };
  }

  setZoom(factor: number): void {
    this.zoomFactor = factor;
  }

  zoom(): number {
    return this.zoomFactor;
  }

  reload(): void {
    this.command('Page.reload');
  }

  openDeveloperTools(): void {
    this.place
      .then(({ browser, target }) => browser.send('Target.openDevTools', { targetId: target.id }))
      .catch((error) => console.error(`[window ${this.id}] no developer tools: ${error}`));
  }

  async captureSourceId(): Promise<string | null> {
    return null;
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

  /** What the page says of itself: hidden stands for minimised. */
  setState({ focused, hidden }: { focused: boolean; hidden: boolean }): void {
    this.isHidden = hidden;
    if (focused === this.isFocused) return;
    this.isFocused = focused;
    this.emit(focused ? 'focus' : 'blur');
  }

  /** The window has gone, whoever closed it. */
  end(): void {
    if (this.hasEnded) return;
    this.hasEnded = true;
    this.isFocused = false;
    this.emit('closed');
  }

  private command(command: 'Page.bringToFront' | 'Page.reload'): void {
    this.page.then((page) => page.send(command)).catch(ignore);
  }

  private setWindow(bounds: Protocol.Browser.Bounds): void {
    this.place
      .then(async ({ browser, windowId }) => {
        if (windowId !== undefined)
          await browser.send('Browser.setWindowBounds', { windowId, bounds });
      })
      .catch(ignore);
  }
}

let lastId = 0;

function queryText(query: Record<string, string>): string {
  const text = new URLSearchParams(query).toString();
  return text && `?${text}`;
}

function sizeOf({ width = 0, height = 0 }: { width?: number; height?: number }) {
  return { width, height };
}

function ignore(): void {}
