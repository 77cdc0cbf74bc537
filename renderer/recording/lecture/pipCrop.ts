import { invoke } from '../../data/bridge';
import type { Rect } from './pipPlace';

/** A part of the window's picture, in fractions of it. */
export interface Crop {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The window around the page: its size and borders in pixels that don't grow with the page's zoom. */
export interface WindowFrame {
  width: number;
  height: number;
  side: number;
  top: number;
  zoom: number;
}

export async function readWindowFrame(): Promise<WindowFrame> {
  const { factor: zoom } = await invoke('ui:getZoomFactor', {});
  // A zoomed page counts in whole pixels of its own, which leaves up to one of them over.
  const around = (outer: number, inner: number) =>
    outer - inner * zoom > zoom ? outer - inner * zoom : 0;
  return {
    width: outerWidth,
    height: outerHeight,
    side: around(outerWidth, innerWidth) / 2,
    top: around(outerHeight, innerHeight),
    zoom,
  };
}

/** Video takes pixels in pairs; those that the frame covers only in part show what lies around it. */
const PAIR = 2;
/** A whole number that was computed is seldom quite one. */
const SLACK = 0.01;

export function cropOf(rect: Rect, { width, height, side, top, zoom }: WindowFrame): Crop {
  const [x, right] = wholePairs(rect.left * zoom + side, rect.width * zoom, width);
  const [y, bottom] = wholePairs(rect.top * zoom + top, rect.height * zoom, height);
  return {
    x: x / width,
    y: y / height,
    width: (right - x) / width,
    height: (bottom - y) / height,
  };
}

function wholePairs(start: number, length: number, most: number): [start: number, end: number] {
  return [
    PAIR * Math.ceil(Math.max(0, start) / PAIR - SLACK),
    PAIR * Math.floor(Math.min(most, start + length) / PAIR + SLACK),
  ];
}

/** What the frame has to cover after the window has changed, so that this part shows nothing else. */
export function rectOf(crop: Crop, { width, height, side, top, zoom }: WindowFrame): Rect {
  return {
    left: (crop.x * width - side - PAIR) / zoom,
    top: (crop.y * height - top - PAIR) / zoom,
    width: (crop.width * width + 2 * PAIR) / zoom,
    height: (crop.height * height + 2 * PAIR) / zoom,
  };
}

const ATTEMPTS = 30;
const ATTEMPT_MS = 50;
const LEAST_PIXELS = 10;

/** Waits until the player's frame stands on the page; null when it doesn't. */
export async function measurePipCrop(): Promise<Crop | null> {
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    await new Promise((resolve) => setTimeout(resolve, ATTEMPT_MS));
    const rect = document.querySelector('[data-yt-pip] iframe')?.getBoundingClientRect();
    if (rect && rect.width >= LEAST_PIXELS && rect.height >= LEAST_PIXELS) {
      return cropOf(rect, await readWindowFrame());
    }
  }
  return null;
}
