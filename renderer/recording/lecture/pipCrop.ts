import { invoke } from '../../data/bridge';
import type { Rect } from './pipPlace';

/** A part of the window's picture, in fractions of it. */
export interface Crop {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The window around the page, in the pixels of its picture. */
export interface WindowFrame {
  width: number;
  height: number;
  side: number;
  top: number;
  /** Of these pixels to one of the page's: by the screen, and by the page's zoom. */
  scale: number;
}

export async function readWindowFrame(): Promise<WindowFrame> {
  const { factor: zoom } = await invoke('ui:getZoomFactor', {});
  // A zoomed page counts in whole pixels of its own, which leaves up to one of them over.
  const around = (outer: number, inner: number) =>
    outer - inner * zoom > zoom ? outer - inner * zoom : 0;
  const screenScale = devicePixelRatio / zoom;
  return {
    width: outerWidth * screenScale,
    height: outerHeight * screenScale,
    side: (around(outerWidth, innerWidth) / 2) * screenScale,
    top: around(outerHeight, innerHeight) * screenScale,
    scale: devicePixelRatio,
  };
}

/** Video takes pixels in pairs; those that the frame covers only in part show what lies around it. */
const PAIR = 2;
/** Left out at each edge: on a screen scaled by a fraction, the page is a little wrong about its window's size. */
const EDGE = PAIR;
/** A whole number that was computed is seldom quite one. */
const SLACK = 0.01;

export function cropOf(rect: Rect, { width, height, side, top, scale }: WindowFrame): Crop {
  const [x, right] = wholePairs(rect.left * scale + side, rect.width * scale, width);
  const [y, bottom] = wholePairs(rect.top * scale + top, rect.height * scale, height);
  return {
    x: x / width,
    y: y / height,
    width: (right - x) / width,
    height: (bottom - y) / height,
  };
}

function wholePairs(start: number, length: number, most: number): [start: number, end: number] {
  return [
    PAIR * Math.ceil(Math.max(0, start) / PAIR - SLACK) + EDGE,
    PAIR * Math.floor(Math.min(most, start + length) / PAIR + SLACK) - EDGE,
  ];
}

/** What the frame has to cover after the window has changed, so that this part shows nothing else. */
export function rectOf(crop: Crop, { width, height, side, top, scale }: WindowFrame): Rect {
  const around = EDGE + PAIR;
  return {
    left: (crop.x * width - side - around) / scale,
    top: (crop.y * height - top - around) / scale,
    width: (crop.width * width + 2 * around) / scale,
    height: (crop.height * height + 2 * around) / scale,
  };
}

const ATTEMPTS = 30;
const ATTEMPT_MS = 50;
const LEAST_PIXELS = 10;

/** Waits until the recorded player's frame stands on the page; null when it doesn't. */
export async function measurePipCrop(): Promise<Crop | null> {
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    await new Promise((resolve) => setTimeout(resolve, ATTEMPT_MS));
    const rect = document
      .querySelector('[data-yt-pip][data-recorded] iframe')
      ?.getBoundingClientRect();
    if (rect && rect.width >= LEAST_PIXELS && rect.height >= LEAST_PIXELS) {
      return cropOf(rect, await readWindowFrame());
    }
  }
  return null;
}
