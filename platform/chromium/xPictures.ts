import type { Bounds } from '../index';
import type { Pictures } from './pictures';
import { findSource, overlap } from './screens';
import { keepWindowContents } from './windowContents';
import { openXDisplay, type XDisplay } from './x11Display';
import { pixelReader } from './xPixels';

/** Some programs draw without the server noticing, and a screen can go away without a sign. */
const LOOK_AT_ALL_MS = 3000;

/** The X server tells what was drawn, so that only this has to be fetched. */
export async function openXPictures(sourceId: string): Promise<Pictures> {
  const windowId = Number(/^window:(\d+)/.exec(sourceId)?.[1] ?? 0);
  const display = await openXDisplay({ sharesMemory: true });
  const readPixels = await pixelReader(display);
  const letGo = await keepWindowContents(windowId ? [windowId] : []);
  const drawable = windowId || display.root;
  const takeDrawnArea = await watchDrawing(display, drawable).catch(() => () => null);

  let place: Bounds | null = null;
  let lookedAtAllAt = Number.NEGATIVE_INFINITY;
  /** What the last look at all has shown, unless something was drawn since. */
  let lastOfAll: Buffer | null = null;

  return {
    async takeChange(widen) {
      const before = place;
      let isAll = performance.now() - lookedAtAllAt > LOOK_AT_ALL_MS;
      if (windowId) place = await placeOfWindow(display, windowId);
      else if (isAll) place = await placeOfScreen(sourceId);
      if (!place) return 'gone';
      if (place.width !== before?.width || place.height !== before.height) isAll = true;

      const drawn = takeDrawnArea();
      const all = { x: 0, y: 0, width: place.width, height: place.height };
      const changed = isAll
        ? all
        : drawn && overlap({ ...drawn, x: drawn.x - place.x, y: drawn.y - place.y }, all);
      if (!changed) return null;
      const area = widen(changed, all);
      const at = { ...area, x: place.x + area.x, y: place.y + area.y };
      const pixels = await readPixels(drawable, at).catch(() => null);
      if (!pixels) {
        place = null; // minimised: all of it counts as new when it comes back
        return null;
      }
      if (isAll) lookedAtAllAt = performance.now();
      if (isAll && lastOfAll?.equals(pixels)) return null;
      lastOfAll = isAll ? Buffer.from(pixels) : null;
      const { default: sharp } = await import('sharp');
      const raw = { width: area.width, height: area.height, channels: 4 } as const;
      return { whole: all, area, image: sharp(pixels, { raw }) };
    },
    close() {
      letGo();
      display.close();
    },
  };
}

/** Returns what gives the area in which something was drawn since it was last called. */
async function watchDrawing(display: XDisplay, drawable: number): Promise<() => Bounds | null> {
  const damage = await display.extension('damage');
  const watch = display.newId();
  const WHEN_AREA_GROWS = 2;
  let drawn: Bounds | null = null;
  display.onEvent((event) => {
    if (event.name !== 'DamageNotify') return;
    const { x, y, w: width, h: height } = event.area;
    drawn = drawn ? surround(drawn, { x, y, width, height }) : { x, y, width, height };
  });
  damage.Create!(watch, drawable, WHEN_AREA_GROWS);
  return () => {
    const area = drawn;
    drawn = null;
    if (area) damage.Subtract!(watch, 0, 0); // what is drawn from now on is told anew
    return area;
  };
}

async function placeOfWindow(display: XDisplay, windowId: number): Promise<Bounds | null> {
  const size = display.request<{ width: number; height: number }>('GetGeometry', windowId);
  return size.then(
    ({ width, height }) => ({ x: 0, y: 0, width, height }),
    () => null, // closed
  );
}

async function placeOfScreen(sourceId: string): Promise<Bounds | null> {
  const screen = await findSource(sourceId);
  if (!screen || !('scaleFactor' in screen)) return null;
  const scale = screen.scaleFactor();
  return {
    x: Math.round(screen.x() * scale),
    y: Math.round(screen.y() * scale),
    width: Math.round(screen.width() * scale),
    height: Math.round(screen.height() * scale),
  };
}

function surround(a: Bounds, b: Bounds): Bounds {
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  return {
    x,
    y,
    width: Math.max(a.x + a.width, b.x + b.width) - x,
    height: Math.max(a.y + a.height, b.y + b.height) - y,
  };
}
