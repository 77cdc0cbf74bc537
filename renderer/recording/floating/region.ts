import type { Crop } from '../../../shared/contracts/recording';

export interface Point {
  x: number;
  y: number;
}

/** In pixels of the window, which covers a display. */
export interface Rect extends Point {
  width: number;
  height: number;
}

export type Size = Pick<Rect, 'width' | 'height'>;

export const SNAP_PX = 14;
/** A smaller selection was hardly meant: it stands for the whole display. */
export const SMALLEST_PX = 10;

/** The point, drawn to the window's edges and middle lines. */
export function snapPoint({ x, y }: Point, { width, height }: Size): Point {
  return {
    x: snap(x, [0, width / 2, width], SNAP_PX),
    y: snap(y, [0, height / 2, height], SNAP_PX),
  };
}

export function snap(value: number, targets: number[], threshold: number): number {
  return targets.find((target) => Math.abs(value - target) <= threshold) ?? value;
}

export function clamp(value: number, lowest: number, highest: number): number {
  return Math.max(lowest, Math.min(highest, value));
}

/** What a drag from one point to another selects. */
export function rectBetween(start: Point, pointer: Point, size: Size): Rect {
  const snapped = snapPoint(pointer, size);
  const end = { x: clamp(snapped.x, 0, size.width), y: clamp(snapped.y, 0, size.height) };
  return {
    x: Math.min(start.x, end.x),
    y: Math.min(start.y, end.y),
    width: Math.abs(end.x - start.x),
    height: Math.abs(end.y - start.y),
  };
}

export function isLargeEnough({ width, height }: Size): boolean {
  return width >= SMALLEST_PX && height >= SMALLEST_PX;
}

/** The selection in fractions of the display; undefined for all of it. */
export function cropOf(rect: Rect, { width, height }: Size): Crop | undefined {
  const isWhole = rect.x === 0 && rect.y === 0 && rect.width === width && rect.height === height;
  if (isWhole || !isLargeEnough(rect)) return undefined;
  return {
    x: rect.x / width,
    y: rect.y / height,
    width: rect.width / width,
    height: rect.height / height,
  };
}
