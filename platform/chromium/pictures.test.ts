import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import {
  hasVirtualDisplay,
  startVirtualDisplay,
  type VirtualDisplay,
} from '../../test/virtualDisplay';
import { type Change, openPictures, type Pictures } from './pictures';
import { openXDisplay, type XDisplay } from './x11Display';

const RED = 0xff0000;
const BLUE = 0x0000ff;

describe.skipIf(!hasVirtualDisplay)('pictures of a window (need Xvfb)', { timeout: 60_000 }, () => {
  let server: VirtualDisplay;
  let display: XDisplay;
  let window: number;
  let pictures: Pictures;

  beforeAll(async () => {
    server = await startVirtualDisplay({ width: 400, height: 300, manager: false });
    vi.stubEnv('DISPLAY', server.name);
    display = await openXDisplay();
    window = await show([20, 20, 200, 100], RED);
    pictures = await openPictures(`window:${window}:0`);
  });
  afterAll(async () => {
    pictures.close();
    display.close();
    await server.stop();
    vi.unstubAllEnvs();
  });

  async function show(place: number[], color: number): Promise<number> {
    const id = display.newId();
    const values = { backgroundPixel: color };
    await display.request('CreateWindow', id, display.root, ...place, 0, 0, 0, 0, values);
    await display.request('MapWindow', id);
    return id;
  }

  const next = () =>
    vi.waitFor(async () => {
      const change = await pictures.takeChange((area) => area);
      if (!change) throw new Error('nothing has changed');
      return change;
    });
  const firstPixel = async (change: Change) =>
    (await change.image.removeAlpha().raw().toBuffer()).subarray(0, 3).toString('hex');

  test('first all of it, then only what was drawn, also beneath another window, until it closes', async () => {
    const first = (await next()) as Change;
    expect(first.area).toEqual({ x: 0, y: 0, width: 200, height: 100 });
    expect(await firstPixel(first)).toBe('ff0000');
    expect(await pictures.takeChange((area) => area)).toBe(null);

    await show([0, 0, 400, 300], 0x00ff00); // covers everything
    const pen = display.newId();
    await display.request('CreateGC', pen, window, { foreground: BLUE });
    await display.request('PolyFillRectangle', window, pen, [150, 40, 10, 5]);
    const second = (await next()) as Change;
    expect(second.area).toEqual({ x: 150, y: 40, width: 10, height: 5 });
    expect(await firstPixel(second)).toBe('0000ff');

    await display.request('ResizeWindow', window, 90, 60);
    const third = (await next()) as Change;
    expect(third.whole).toMatchObject({ width: 90, height: 60 });

    await display.request('DestroyWindow', window);
    expect(await next()).toBe('gone');
  });
});
