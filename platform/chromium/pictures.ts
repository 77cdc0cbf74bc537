import type { Sharp } from 'sharp';
import type { Bounds } from '../index';
import { openComparedPictures } from './comparedPictures';
import { hasXDisplay } from './x11Display';
import { openXPictures } from './xPictures';

export interface Size {
  width: number;
  height: number;
}

/** A part of a screen's or window's picture, in its own pixels. */
export interface Change {
  whole: Size;
  area: Bounds;
  image: Sharp;
}

/** Tells which area to picture when this one has changed. */
export type Widen = (changed: Bounds, whole: Size) => Bounds;

export interface Pictures {
  /**
   * What has changed since the last call, at first everything; null when nothing has or nothing is
   * to be seen, as in a minimised window. Its image must be read before the next call.
   */
  takeChange(widen: Widen): Promise<Change | null | 'gone'>;
  close(): void;
}

/** Pictures of the screen or window with this capture source id. */
export function openPictures(sourceId: string): Promise<Pictures> {
  return hasXDisplay() ? openXPictures(sourceId) : openComparedPictures(sourceId);
}
