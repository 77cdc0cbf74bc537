import type { StartCommand } from './types';

export interface Pixels {
  /** Red, green, blue and a byte without meaning. */
  data: Uint8ClampedArray<ArrayBuffer>;
  width: number;
  height: number;
}

export type Rect = Pick<DOMRectReadOnly, 'x' | 'y' | 'width' | 'height'>;

/**
 * The frame's pixels, or those of a part of it. (Drawing the frame on a canvas would do too, but the
 * browser holds on to the memory of each frame that was drawn.)
 */
export async function pixelsOf(frame: VideoFrame, crop: StartCommand['crop']): Promise<Pixels> {
  const rect = partOf(frame.visibleRect!, crop);
  return { data: await pixelsIn(frame, rect), width: rect.width, height: rect.height };
}

export async function pixelsIn(frame: VideoFrame, rect: Rect): Promise<Pixels['data']> {
  const data = new Uint8ClampedArray(rect.width * rect.height * 4);
  await frame.copyTo(data, { rect, format: 'RGBX' });
  return data;
}

/** In even numbers, since video stores its colours for two pixels at a time. */
export function partOf(whole: DOMRectReadOnly, crop: StartCommand['crop']): Rect {
  const { x, y, width, height } = crop ?? { x: 0, y: 0, width: 1, height: 1 };
  // A fraction of the whole seldom gives back the exact pixel that it was made of.
  const even = (value: number) => 2 * Math.floor((value + 0.01) / 2);
  return {
    x: whole.x + even(x * whole.width),
    y: whole.y + even(y * whole.height),
    width: Math.max(2, even(width * whole.width)),
    height: Math.max(2, even(height * whole.height)),
  };
}
