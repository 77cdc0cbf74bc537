import { readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Monitor } from 'node-screenshots';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { findBrowser } from '../platform/chromium/browser';
import { openXDisplay, type XDisplay } from '../platform/chromium/x11Display';
import { type RunningApp, startApp } from './app';
import { makeProfile } from './profile';
import { hasVirtualDisplay, startVirtualDisplay, type VirtualDisplay } from './virtualDisplay';

const SCREEN = { width: 1280, height: 720 };
/** A green field on the blue ground of another program. */
const FIELD = { x: 400, y: 200, width: 300, height: 200 };

const CONTROL = 37;
const SHIFT = 50;
const R = 27;
const ENTER = 36;
const ESCAPE = 9;

describe.skipIf(!hasVirtualDisplay)('quick record (needs Xvfb and openbox)', () => {
  let userData: string;
  let display: VirtualDisplay;
  let input: XDisplay;
  let app: RunningApp;
  let browser: BrowserContext;
  let other: Page;

  beforeAll(async () => {
    display = await startVirtualDisplay(SCREEN);
    vi.stubEnv('DISPLAY', display.name);
    userData = await makeProfile();
    app = await startApp({
      userData,
      env: { ORBELO_HEADLESS: '' },
      browserArgs: ['--use-fake-device-for-media-stream'],
    });
    browser = await chromium.launchPersistentContext('', {
      executablePath: findBrowser(),
      headless: false,
      viewport: null,
      args: ['--no-sandbox', '--kiosk'],
    });
    other = browser.pages()[0]!;
    await other.setContent(`<body style="background: #00f">
      <div style="position: fixed; background: #0f0; left: ${FIELD.x}px; top: ${FIELD.y}px;
        width: ${FIELD.width}px; height: ${FIELD.height}px">`);
    input = await openXDisplay();
  });
  afterAll(async () => {
    input?.close();
    await browser?.close();
    await app?.stop();
    await display?.stop();
    vi.unstubAllEnvs();
    if (userData) await rm(userData, { recursive: true, force: true, maxRetries: 10 });
  });

  async function press(...keycodes: number[]): Promise<void> {
    const { FakeInput } = await input.extension('xtest');
    for (const code of keycodes) FakeInput!(2, code, 0, input.root, 0, 0);
    for (const code of keycodes.reverse()) FakeInput!(3, code, 0, input.root, 0, 0);
    await input.request('GetInputFocus');
  }

  /** On a busy computer a window may be there a while before it has the keyboard. */
  function pressUntil<T>(keycodes: number[], reached: () => T): Promise<T> {
    const pressAndSee = async () => {
      await press(...keycodes);
      return reached();
    };
    return vi.waitFor(pressAndSee, { timeout: 60_000, interval: 3000 });
  }

  async function pointer(x: number, y: number, button?: 'press' | 'release'): Promise<void> {
    const { FakeInput } = await input.extension('xtest');
    FakeInput!(6, 0, 0, input.root, x, y);
    if (button) FakeInput!(button === 'press' ? 4 : 5, 1, 0, input.root, 0, 0);
    await input.request('GetInputFocus');
  }

  async function openOverlay(): Promise<void> {
    await other.bringToFront();
    await vi.waitFor(async () => expect(await colorAt(9, 9)).toBe('0000ff'), 30_000);
    await pressUntil([CONTROL, SHIFT, R], () => pageOf('overlay=1'));
    // The overlay darkens what it covers.
    const isDark = async () => Number.parseInt(await colorAt(9, 9), 16) < 0xa0;
    await vi.waitFor(async () => expect(await isDark()).toBe(true), 30_000);
    const start = pageOf('overlay=1').getByRole('button', { name: 'Full screen', disabled: false });
    await start.waitFor();
  }

  function pageOf(role: string): Page {
    const page = app.browser
      .contexts()[0]!
      .pages()
      .find((page) => page.url().includes(role));
    if (!page) throw new Error(`there is no window with ${role}`);
    return page;
  }

  async function colorAt(x: number, y: number): Promise<string> {
    const picture = await Monitor.all()[0]!.captureImage();
    const at = (y * picture.width + x) * 4;
    return (await picture.toRaw()).subarray(at, at + 3).toString('hex');
  }

  test('Escape starts nothing; a region is recorded alone, and framed where clicks pass', async () => {
    await openOverlay();
    await pressUntil([ESCAPE], () => expect(() => pageOf('overlay=1')).toThrow());

    await openOverlay();
    await pointer(FIELD.x, FIELD.y, 'press');
    await pointer(FIELD.x + 50, FIELD.y + 50);
    await pointer(FIELD.x + FIELD.width, FIELD.y + FIELD.height, 'release');
    const hud = await pressUntil([ENTER], () => pageOf('hud=1'));

    const red = 'e0262d';
    await vi.waitFor(async () => {
      const { x, y, width, height } = FIELD;
      expect(await colorAt(x - 4, y + 100)).toBe(red);
      expect(await colorAt(x + width + 4, y + height + 4)).toBe(red);
      expect(await colorAt(x + 1, y + 1)).toBe('00ff00');
    }, 30_000);
    await other.evaluate(() => {
      addEventListener('click', ({ clientX }) => {
        document.title = `clicked at ${clientX}`;
      });
    });
    await pointer(FIELD.x - 4, FIELD.y + 100, 'press');
    await pointer(FIELD.x - 4, FIELD.y + 100, 'release');
    await vi.waitFor(async () => expect(await other.title()).toBe(`clicked at ${FIELD.x - 4}`));

    const sessions = join(userData, 'sessions');
    const recorded = (await readdir(sessions)).filter((name) => !name.endsWith('-welcome'));
    expect(recorded).toHaveLength(1);
    const screenshots = join(sessions, recorded[0]!, 'screenshots');
    await vi.waitFor(async () => expect(await readdir(screenshots)).not.toEqual([]), 10_000);
    await hud.getByRole('button', { name: 'Stop' }).click();
    await vi.waitFor(() => expect(() => pageOf('recordingBorder=1')).toThrow(), 30_000);
    const pictures = await readdir(screenshots);
    for (const name of pictures) {
      const picture = sharp(await readFile(join(screenshots, name)));
      const { channels } = await picture.stats();
      expect(channels.map(({ mean }) => Math.round(mean / 255))).toEqual([0, 1, 0]);
      expect(await picture.metadata()).toMatchObject({ width: 300, height: 200 });
    }
  });
});
