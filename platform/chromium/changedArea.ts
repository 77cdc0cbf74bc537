import type { Bounds } from '../index';

/** The smallest area outside which both pictures (RGBA, of one size) are the same; null when they are. */
export function changedArea(
  before: Buffer,
  after: Buffer,
  { width, height }: { width: number; height: number },
): Bounds | null {
  const differ = (row: number, from: number, to: number) => {
    const start = (row * width + from) * 4;
    const end = (row * width + to) * 4;
    return start < end && before.compare(after, start, end, start, end) !== 0;
  };

  let top = 0;
  while (top < height && !differ(top, 0, width)) top++;
  if (top === height) return null;
  let bottom = height - 1;
  while (!differ(bottom, 0, width)) bottom--;

  let left = width;
  let right = 0;
  for (let row = top; row <= bottom; row++) {
    if (differ(row, 0, left)) left = firstDifference(row, 0, left);
    if (differ(row, right, width)) right = endOfDifference(row, right, width);
  }
  return { x: left, y: top, width: right - left, height: bottom - top + 1 };

  /** Halves the stretch, which holds a difference, until one pixel is left. */
  function firstDifference(row: number, from: number, to: number): number {
    if (to - from === 1) return from;
    const middle = (from + to) >> 1;
    return differ(row, from, middle)
      ? firstDifference(row, from, middle)
      : firstDifference(row, middle, to);
  }
  function endOfDifference(row: number, from: number, to: number): number {
    if (to - from === 1) return to;
    const middle = (from + to) >> 1;
    return differ(row, middle, to)
      ? endOfDifference(row, middle, to)
      : endOfDifference(row, from, middle);
  }
}
