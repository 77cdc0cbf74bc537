import { CAPTURE_HOST, PICTURE_HEADER_BYTES } from '../captureAddress';
import { openFrameTrack } from './frameTrack';

export interface CaptureLimits {
  maxWidth: number;
  maxHeight: number;
  /** More than twelve a second are never sent, and only one every half second while nothing moves. */
  maxFrameRate: number;
}

/**
 * Opens a video stream of a screen or window by the id that `screens.sources()` gives it. Its track
 * ends, with the usual event, when the window closes or the screen goes away. Works in hidden
 * windows, and asks the user nothing.
 */
export async function openCaptureStream(
  sourceId: string,
  limits: CaptureLimits,
): Promise<MediaStream> {
  const query = new URLSearchParams({
    source: sourceId,
    width: String(limits.maxWidth),
    height: String(limits.maxHeight),
    rate: String(limits.maxFrameRate),
  });
  const address = `https://${CAPTURE_HOST}.invalid/${crypto.randomUUID()}?${query}`;
  const canvas = document.createElement('canvas');
  const openedAt = performance.now();
  for (;;) {
    const picture = await fetchPicture(address);
    if (picture === 'gone') throw new Error(`there is no screen or window "${sourceId}"`);
    if (picture) {
      await paint(canvas, picture, limits);
      break;
    }
    if (performance.now() - openedAt > FIRST_PICTURE_MS)
      throw new Error(`"${sourceId}" shows nothing: it may be minimised`);
  }
  const { track, send, end } = openFrameTrack();
  const sendFrame = () => send(new VideoFrame(canvas, { timestamp: performance.now() * 1000 }));
  // Once the caller listens: a recorder counts its time from the first picture that it gets.
  setTimeout(sendFrame);
  void keepPainting();
  return new MediaStream([track]);

  async function keepPainting(): Promise<void> {
    let next = fetchPicture(address);
    while (track.readyState === 'live') {
      const picture = await next;
      if (picture === 'gone') {
        end();
        return;
      }
      next = fetchPicture(address); // is taken while this one is painted
      if (picture) await paint(canvas, picture, limits);
      sendFrame();
    }
  }
}

const FIRST_PICTURE_MS = 3000;

/** A part of the screen, and the size of the whole. */
interface Picture {
  width: number;
  height: number;
  x: number;
  y: number;
  jpeg: Blob;
}

/** Null when nothing has changed for a while. */
async function fetchPicture(address: string): Promise<Picture | 'gone' | null> {
  const response = await fetch(address).catch(() => null);
  if (!response?.ok) return 'gone';
  if (response.status === 204) return null;
  const bytes = await response.arrayBuffer();
  const header = new DataView(bytes, 0, PICTURE_HEADER_BYTES);
  const [width, height, x, y] = [0, 2, 4, 6].map((at) => header.getUint16(at, true)) as [
    number,
    number,
    number,
    number,
  ];
  const jpeg = new Blob([new Uint8Array(bytes, PICTURE_HEADER_BYTES)], { type: 'image/jpeg' });
  return { width, height, x, y, jpeg };
}

/** Puts the part in its place, scaled so that the whole keeps to the limits. */
async function paint(
  canvas: HTMLCanvasElement,
  picture: Picture,
  { maxWidth, maxHeight }: CaptureLimits,
): Promise<void> {
  const part = await createImageBitmap(picture.jpeg);
  const scale = Math.min(1, maxWidth / picture.width, maxHeight / picture.height);
  const width = Math.round(picture.width * scale);
  const height = Math.round(picture.height * scale);
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  const place = [picture.x, picture.y, part.width, part.height].map((value) => value * scale);
  const context = canvas.getContext('2d', { alpha: false, willReadFrequently: true })!;
  context.drawImage(part, ...(place as [number, number, number, number]));
  part.close();
}
