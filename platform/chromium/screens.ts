import { setTimeout as delay } from 'node:timers/promises';
import type { Image, Monitor, Window } from 'node-screenshots';
import type { Bounds, Display, Screens } from '../index';
import { keepWindowContents } from './windowContents';
import { hasXDisplay, openXDisplay } from './x11Display';

export const screens: Screens = {
  async displays() {
    const monitors = await listMonitors();
    const workArea = await desktopWorkArea();
    return monitors.length > 0 ? monitors.map((m) => displayOf(m, workArea)) : [NO_SCREEN];
  },
  async displayNearestPointer() {
    const displays = await screens.displays();
    const pointer = await pointerPosition();
    if (!pointer) return displays[0]!;
    const distances = displays.map(({ bounds, scaleFactor }) =>
      distance(bounds, { x: pointer.x / scaleFactor, y: pointer.y / scaleFactor }),
    );
    return displays[distances.indexOf(Math.min(...distances))]!;
  },
  async sources(kinds, { thumbnails = true } = {}) {
    const monitors = kinds.includes('screen') ? await listMonitors() : [];
    const windows = kinds.includes('window') ? await listWindows() : [];
    const found = [
      ...monitors.map((monitor, i) => ({
        id: `screen:${monitor.id()}:0`,
        name: screenName(i, monitors.length),
        source: monitor,
      })),
      ...windows.map((window) => ({
        id: `window:${window.id()}:0`,
        name: window.title(),
        source: window,
      })),
    ];
    if (!thumbnails) return found.map(({ id, name }) => ({ id, name, thumbnail: '' }));
    const letGo = await keepWindowContents(windows.map((window) => window.id()));
    try {
      if (windows.length > 0) await delay(REPAINT_MS);
      return await Promise.all(
        found.map(async ({ id, name, source }) => ({
          id,
          name,
          thumbnail: await thumbnailOf(source).catch(() => ''), // minimised
        })),
      );
    } finally {
      letGo();
    }
  },
};

/** What a capture source id stands for, or null when it is no longer there. */
export async function findSource(sourceId: string): Promise<Monitor | Window | null> {
  const [, kind, id] = /^(screen|window):(\d+):\d+$/.exec(sourceId) ?? [];
  const all =
    kind === 'screen' ? await listMonitors() : kind === 'window' ? await listWindows() : [];
  return all.find((source) => source.id() === Number(id)) ?? null;
}

/** The capture source id of a window that carries this title and no other does. */
export async function sourceIdByTitle(title: string): Promise<string | null> {
  const window = (await listWindows()).find((window) => window.title().includes(title));
  return window ? `window:${window.id()}:0` : null;
}

/** What is to be seen at this place of the screen, as a JPEG picture; null when it can't be taken. */
export async function pictureOf(place: Bounds): Promise<Buffer | null> {
  const monitors = await listMonitors();
  const monitor = monitors.find((monitor) => overlap(displayOf(monitor, null).bounds, place));
  if (!monitor) return null;
  const { default: sharp } = await import('sharp');
  const { bounds } = displayOf(monitor, null);
  const image = await monitor.captureImage();
  const scale = image.width / bounds.width;
  const part = scaled(overlap(bounds, place)!, scale);
  const raw = { width: image.width, height: image.height, channels: 4 } as const;
  return sharp(await image.toRaw(), { raw })
    .extract({
      left: Math.round(part.x - bounds.x * scale),
      top: Math.round(part.y - bounds.y * scale),
      width: Math.round(part.width),
      height: Math.round(part.height),
    })
    .removeAlpha()
    .jpeg({ quality: 90 })
    .toBuffer();
}

/** Stands in where there is no screen, so that windows can still be placed. */
const NO_SCREEN: Display = {
  id: '0',
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1080 },
  scaleFactor: 1,
};
const THUMBNAIL = { width: 640, height: 360 };
/** Programs need a moment to draw what was covered until now. */
const REPAINT_MS = 120;

async function listMonitors(): Promise<Monitor[]> {
  const { Monitor } = await import('node-screenshots');
  try {
    return Monitor.all();
  } catch {
    return []; // no screen
  }
}

async function listWindows(): Promise<Window[]> {
  const { Window } = await import('node-screenshots');
  try {
    return Window.all().filter((window) => window.title() !== '');
  } catch {
    return []; // no screen, or nobody who manages its windows
  }
}

/** Places are counted as the windows count them: a scaled screen has fewer of their pixels. */
function displayOf(monitor: Monitor, desktop: Bounds | null): Display {
  const scaleFactor = monitor.scaleFactor();
  const bounds = {
    x: monitor.x(),
    y: monitor.y(),
    width: monitor.width(),
    height: monitor.height(),
  };
  return {
    id: String(monitor.id()),
    bounds,
    workArea: (desktop && overlap(bounds, scaled(desktop, 1 / scaleFactor))) ?? bounds,
    scaleFactor,
  };
}

function screenName(index: number, count: number): string {
  return count === 1 ? 'Entire screen' : `Screen ${index + 1}`;
}

async function thumbnailOf(source: { captureImage(): Promise<Image> }): Promise<string> {
  const { default: sharp } = await import('sharp');
  const image = await source.captureImage();
  const raw = { width: image.width, height: image.height, channels: 4 } as const;
  const png = await sharp(await image.toRaw(), { raw })
    .removeAlpha()
    .resize({ ...THUMBNAIL, fit: 'inside', withoutEnlargement: true })
    .png({ compressionLevel: 3 })
    .toBuffer();
  return `data:image/png;base64,${png.toString('base64')}`;
}

/** What panels and docks leave free of the whole desktop; null when nobody says. */
async function desktopWorkArea(): Promise<Bounds | null> {
  const area = await fromXDisplay(async (display) => {
    const { data } = await display.request<{ data: Buffer }>(
      'GetProperty',
      0,
      display.root,
      await display.atom('_NET_WORKAREA'),
      0,
      0,
      4,
    );
    return data.length === 16 ? [0, 4, 8, 12].map((at) => data.readUInt32LE(at)) : null;
  });
  if (!area) return null;
  const [x, y, width, height] = area as [number, number, number, number];
  return { x, y, width, height };
}

async function pointerPosition(): Promise<{ x: number; y: number } | null> {
  const pointer = await fromXDisplay((display) =>
    display.request<{ rootX: number; rootY: number }>('QueryPointer', display.root),
  );
  return pointer && { x: pointer.rootX, y: pointer.rootY };
}

async function fromXDisplay<T>(
  read: (display: Awaited<ReturnType<typeof openXDisplay>>) => Promise<T>,
): Promise<T | null> {
  if (!hasXDisplay()) return null;
  try {
    const display = await openXDisplay();
    return await read(display).finally(display.close);
  } catch {
    return null;
  }
}

function scaled({ x, y, width, height }: Bounds, factor: number): Bounds {
  return { x: x * factor, y: y * factor, width: width * factor, height: height * factor };
}

export function overlap(a: Bounds, b: Bounds): Bounds | null {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  const width = Math.min(a.x + a.width, b.x + b.width) - x;
  const height = Math.min(a.y + a.height, b.y + b.height) - y;
  return width > 0 && height > 0 ? { x, y, width, height } : null;
}

function distance(bounds: Bounds, point: { x: number; y: number }): number {
  const dx = Math.max(bounds.x - point.x, 0, point.x - (bounds.x + bounds.width - 1));
  const dy = Math.max(bounds.y - point.y, 0, point.y - (bounds.y + bounds.height - 1));
  return Math.hypot(dx, dy);
}
