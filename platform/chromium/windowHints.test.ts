import { Monitor } from 'node-screenshots';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import x11, { type Client } from 'x11';
import {
  hasVirtualDisplay,
  startVirtualDisplay,
  type VirtualDisplay,
} from '../../test/virtualDisplay';
import { applyWindowHints, shapeWindow } from './windowHints';
import { openXDisplay, type XDisplay } from './x11Display';

describe.skipIf(!hasVirtualDisplay)(
  'window hints (need Xvfb and openbox)',
  { timeout: 60_000 },
  () => {
    let server: VirtualDisplay;
    let display: XDisplay;
    let client: Client;

    beforeAll(async () => {
      server = await startVirtualDisplay({ width: 400, height: 300 });
      vi.stubEnv('DISPLAY', server.name);
      display = await openXDisplay();
      client = await new Promise((resolve) => {
        x11.createClient({ shm: false }, (_, opened) => resolve(opened.client));
      });
      await vi.waitFor(
        async () => expect(await read(display.root, '_NET_SUPPORTED')).not.toEqual([]),
        20_000,
      );
    });
    afterAll(async () => {
      client.terminate();
      display.close();
      await server.stop();
      vi.unstubAllEnvs();
    });

    async function openWindow(color: number): Promise<number> {
      const { AllocID, CreateWindow, MapWindow } = client as unknown as Record<
        string,
        (...args: unknown[]) => unknown
      >;
      const id = AllocID!.call(client) as number;
      const place = [0, 0, 400, 300];
      CreateWindow!.call(client, id, display.root, ...place, 0, 0, 0, 0, {
        backgroundPixel: color,
      });
      MapWindow!.call(client, id);
      await makeActive(id);
      return id;
    }

    /** The window manager may only just be starting. */
    async function makeActive(id: number): Promise<void> {
      const active = '_NET_ACTIVE_WINDOW';
      await vi.waitFor(async () => {
        const message = await display.atom(active);
        await display.request('SendClientMessage', display.root, id, message, 32, [2]);
        expect(await read(display.root, active)).toEqual([id]);
      }, 20_000);
    }

    async function read(window: number, property: string): Promise<number[]> {
      const { data } = await display.request<{ data: Buffer }>(
        'GetProperty',
        0,
        window,
        await display.atom(property),
        0,
        0,
        100,
      );
      return Array.from({ length: data.length / 4 }, (_, i) => data.readUInt32LE(i * 4));
    }

    async function colorAt(x: number, y: number): Promise<string> {
      const picture = await Monitor.all()[0]!.captureImage();
      const at = (y * picture.width + x) * 4;
      return (await picture.toRaw()).subarray(at, at + 3).toString('hex');
    }

    test('a border floats above everything and shows what it surrounds', async () => {
      const page = await openWindow(0x0000ff);
      const border = await openWindow(0xff0000);
      await applyWindowHints(border, {
        frame: false,
        alwaysOnTop: true,
        skipTaskbar: true,
        visibleOnAllWorkspaces: true,
      });
      await makeActive(page);
      await shapeWindow(border, { clickThrough: true, edgeWidth: 6 });
      await vi.waitFor(async () => {
        expect(await colorAt(3, 150)).toBe('ff0000');
        expect(await colorAt(200, 150)).toBe('0000ff');
      }, 20_000);
      const states = await read(border, '_NET_WM_STATE');
      expect(states).toContain(await display.atom('_NET_WM_STATE_ABOVE'));
      expect(states).toContain(await display.atom('_NET_WM_STATE_SKIP_TASKBAR'));
      expect(await read(border, '_NET_WM_DESKTOP')).toEqual([0xffffffff]);
    });
  },
);
