// Where a face is on a picture. Circles are given in the picture's own pixels, so that they stay in
// place when the window changes and cut out what they surround.

export interface Circle {
  cx: number;
  cy: number;
  r: number;
}

export interface Size {
  width: number;
  height: number;
}

/** Where a picture lies in the window, and how many of the window's pixels one of its own takes. */
export interface Place {
  left: number;
  top: number;
  scale: number;
}

const LEAST_RADIUS = 16;

/** A picture keeps its form, so it leaves room at two sides of an element of another one. */
export function placeIn(
  box: { left: number; top: number } & Size,
  { width, height }: Size,
): Place | null {
  const scale = Math.min(box.width / width, box.height / height);
  if (!Number.isFinite(scale) || scale <= 0) return null;
  return {
    left: box.left + (box.width - width * scale) / 2,
    top: box.top + (box.height - height * scale) / 2,
    scale,
  };
}

export function pointAt({ left, top, scale }: Place, x: number, y: number) {
  return { x: (x - left) / scale, y: (y - top) / scale };
}

/** As large as a face usually is; null beside the picture. */
export function circleAt({ width, height }: Size, { x, y }: { x: number; y: number }) {
  if (x < 0 || y < 0 || x > width || y > height) return null;
  return { cx: x, cy: y, r: Math.max(56, 0.16 * Math.min(width, height)) };
}

/** Half the head of a person who fills a box, which is given in parts of the picture. */
export function headRadius(box: { w: number; h: number }, { width, height }: Size): number {
  const head = Math.max(box.w * width, box.h * height * 0.6);
  return Math.max(40, Math.min(Math.min(width, height) / 2, head / 2));
}

/** The whole circle stays on the picture. */
export function movedTo(circle: Circle, { x, y }: { x: number; y: number }, size: Size): Circle {
  const r = Math.min(circle.r, size.width / 2, size.height / 2);
  const within = (value: number, length: number) => Math.max(r, Math.min(length - r, value));
  return { cx: within(x, size.width), cy: within(y, size.height), r };
}

/** Its edge follows the pointer, as far as the nearest edge of the picture. */
export function resizedTo(circle: Circle, { x, y }: { x: number; y: number }, size: Size): Circle {
  const { cx, cy } = circle;
  const room = Math.min(cx, cy, size.width - cx, size.height - cy);
  return { cx, cy, r: Math.min(room, Math.max(LEAST_RADIUS, Math.hypot(x - cx, y - cy))) };
}

/** The square around the circle, as far as there is a picture. */
export function cutOutOf({ cx, cy, r }: Circle, size: Size) {
  const part = (middle: number, length: number) => {
    const from = Math.max(0, Math.round(middle - r));
    return [from, Math.min(length, Math.round(middle + r)) - from] as const;
  };
  const [x, width] = part(cx, size.width);
  const [y, height] = part(cy, size.height);
  return { x, y, width, height };
}
