// Where the lecture player stands on the page, in the page's pixels.

export const MIN_WIDTH = 240;
export const MAX_WIDTH = 1200;
export const DEFAULT_WIDTH = 336;
export const LARGE_WIDTH = 672;
/** Between the player and each edge of the page. */
export const MARGIN = 16;
export const HEADER_HEIGHT = 36;
const FIRST_TOP = 56;

export interface Size {
  width: number;
  height: number;
}

export interface Rect extends Size {
  left: number;
  top: number;
}

/** As the user has left it; a small page may have no room for that. */
export interface PipPlace {
  width: number;
  /** Null: below the title bar, at the right edge of the page. */
  at: { left: number; top: number } | null;
}

/** Where it stands on a page of this size: never beyond its edges, as long as the page has room at all. */
export function placeOnPage({ width: wanted, at }: PipPlace, page: Size): Rect {
  const width = clamp(wanted, MIN_WIDTH, widestOn(page));
  const height = HEADER_HEIGHT + (width * 9) / 16;
  const right = page.width - width - MARGIN;
  return {
    width,
    height,
    left: clamp(at?.left ?? right, MARGIN, right),
    top: clamp(at?.top ?? FIRST_TOP, MARGIN, page.height - height - MARGIN),
  };
}

export function moved({ width }: PipPlace, left: number, top: number, page: Size): PipPlace {
  const rect = placeOnPage({ width, at: { left, top } }, page);
  return { width, at: { left: rect.left, top: rect.top } };
}

/** Draws one lower corner by so many pixels; the other side stays. `from` is the place before. */
export function resized(
  from: PipPlace,
  edge: 'left' | 'right',
  byPixels: number,
  page: Size,
): PipPlace {
  const { left, top, width: before } = placeOnPage(from, page);
  const right = left + before;
  const room = edge === 'right' ? page.width - left - MARGIN : right - MARGIN;
  const wanted = edge === 'right' ? before + byPixels : before - byPixels;
  const width = clamp(wanted, MIN_WIDTH, Math.min(room, widestOn(page)));
  if (edge === 'right') return { width, at: { left, top } };
  return { width, at: from.at && { left: right - width, top } };
}

export function isLarge({ width }: PipPlace): boolean {
  return width >= (DEFAULT_WIDTH + LARGE_WIDTH) / 2;
}

/** Between the two sizes; the right edge stays. */
export function switchedSize(place: PipPlace, page: Size): PipPlace {
  const width = isLarge(place) ? DEFAULT_WIDTH : LARGE_WIDTH;
  if (!place.at) return { width, at: null };
  const before = placeOnPage(place, page);
  const after = placeOnPage({ ...place, width }, page);
  return { width, at: { left: before.left + before.width - after.width, top: before.top } };
}

function widestOn(page: Size): number {
  const byHeight = ((page.height - 2 * MARGIN - HEADER_HEIGHT) * 16) / 9;
  return Math.min(MAX_WIDTH, page.width - 2 * MARGIN, byHeight);
}

/** The lower bound wins where the upper one lies below it. */
function clamp(value: number, low: number, high: number): number {
  return Math.min(Math.max(value, low), Math.max(low, high));
}
