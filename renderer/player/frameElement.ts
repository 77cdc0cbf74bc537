import { type Circle, cutOutOf, type Place, placeIn, type Size } from './taggerGeometry';

/** What shows the screen of a recording: a picture, or a piece of video. */
export type FrameElement = HTMLImageElement | HTMLVideoElement;

/** In its own pixels; null until it has loaded. */
export function sizeOf(frame: FrameElement): Size | null {
  const size =
    frame instanceof HTMLVideoElement
      ? { width: frame.videoWidth, height: frame.videoHeight }
      : { width: frame.naturalWidth, height: frame.naturalHeight };
  return size.width > 0 && size.height > 0 ? size : null;
}

export function placeOf(frame: FrameElement): Place | null {
  const size = sizeOf(frame);
  return size && placeIn(frame.getBoundingClientRect(), size);
}

const MOST_WIDTH = 1280;

/** All that it shows at this moment, as base64. */
export function wholeFrame(frame: FrameElement): string | null {
  const size = sizeOf(frame);
  if (!size) return null;
  try {
    return jpegOf(frame, { x: 0, y: 0, ...size }, Math.min(1, MOST_WIDTH / size.width), 0.85);
  } catch {
    return null;
  }
}

/** What the circle surrounds, as base64. */
export function cutOut(frame: FrameElement, circle: Circle): string {
  const size = sizeOf(frame);
  if (!size) throw new Error('the picture is gone');
  return jpegOf(frame, cutOutOf(circle, size), 1, 0.9);
}

function jpegOf(
  frame: FrameElement,
  { x, y, width, height }: { x: number; y: number } & Size,
  scale: number,
  quality: number,
): string {
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  const context = canvas.getContext('2d');
  if (!context) throw new Error('canvas 2d context unavailable');
  context.drawImage(frame, x, y, width, height, 0, 0, canvas.width, canvas.height);
  const [, base64] = canvas.toDataURL('image/jpeg', quality).split(',');
  if (!base64) throw new Error('the picture could not be cut out');
  return base64;
}
