import { CAPTURE_HOST, PICTURE_HEADER_BYTES } from '../captureAddress';

export interface CaptureLimits {
  maxWidth: number;
  maxHeight: number;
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
  const source = new URLSearchParams({
    source: sourceId,
    width: String(limits.maxWidth),
    height: String(limits.maxHeight),
  });
  const address = `https://${CAPTURE_HOST}.invalid/${crypto.randomUUID()}?${source}`;
  const canvas = document.createElement('canvas');
  const draw = painter(canvas, limits);

  const openedAt = performance.now();
  for (let isPainted = false; !isPainted; ) {
    const picture = await fetchPicture(address);
    if (picture === 'gone') throw new Error(`there is no screen or window "${sourceId}"`);
    if (picture !== 'unchanged') {
      await draw(picture);
      isPainted = true;
    } else if (performance.now() - openedAt > FIRST_PICTURE_MS) {
      throw new Error(`"${sourceId}" shows nothing: it may be minimised`);
    }
  }
  const stream = canvas.captureStream(limits.maxFrameRate);
  void keepPainting(stream.getVideoTracks()[0]!, address, draw);
  return stream;
}

const FIRST_PICTURE_MS = 3000;

type Picture = { whole: { width: number; height: number }; x: number; y: number; jpeg: Blob };
type Draw = (picture: Picture | 'unchanged') => Promise<void>;

async function keepPainting(track: MediaStreamTrack, address: string, draw: Draw): Promise<void> {
  let next = fetchPicture(address);
  while (track.readyState === 'live') {
    const picture = await next;
    if (picture === 'gone') {
      track.stop();
      track.dispatchEvent(new Event('ended')); // stop() alone tells nobody
      return;
    }
    next = fetchPicture(address); // taken while this one is drawn
    await draw(picture);
  }
}

async function fetchPicture(address: string): Promise<Picture | 'unchanged' | 'gone'> {
  const response = await fetch(address).catch(() => null);
  if (!response?.ok) return 'gone';
  if (response.status === 204) return 'unchanged';
  const bytes = await response.arrayBuffer();
  const [width, height, x, y] = new Uint16Array(bytes, 0, PICTURE_HEADER_BYTES / 2) as unknown as [
    number,
    number,
    number,
    number,
  ];
  const jpeg = new Blob([new Uint8Array(bytes, PICTURE_HEADER_BYTES)], { type: 'image/jpeg' });
  return { whole: { width, height }, x, y, jpeg };
}

/** Puts each changed part in its place, scaled so that the whole keeps to the limits. */
function painter(canvas: HTMLCanvasElement, { maxWidth, maxHeight }: CaptureLimits): Draw {
  const context = canvas.getContext('2d', { alpha: false })!;
  return async (picture) => {
    if (picture === 'unchanged') {
      // A stream gets a new frame only when something is drawn.
      context.drawImage(canvas, 0, 0, 1, 1, 0, 0, 1, 1);
      return;
    }
    const { whole, x, y, jpeg } = picture;
    const part = await createImageBitmap(jpeg);
    const scale = Math.min(1, maxWidth / whole.width, maxHeight / whole.height);
    const width = Math.round(whole.width * scale);
    const height = Math.round(whole.height * scale);
    if (canvas.width !== width || canvas.height !== height)
      Object.assign(canvas, { width, height });
    context.drawImage(part, x * scale, y * scale, part.width * scale, part.height * scale);
    part.close();
  };
}
