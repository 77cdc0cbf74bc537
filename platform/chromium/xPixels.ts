import type { Bounds } from '../index';
import type { XDisplay } from './x11Display';

/**
 * Reads pixels (RGBA) of a window or of the desktop. The buffer is used again by the next call: a
 * new one for each picture would cost more time than reading it.
 */
export type ReadPixels = (drawable: number, area: Bounds) => Promise<Buffer>;

const AS_PIXELS = 2;
const ALL_PLANES = 0xffffffff;

interface SharedMemory {
  buffer: Buffer;
  getImage(...args: unknown[]): void;
  detach(): void;
}

/** Through memory shared with the server a picture takes a tenth of the time that it takes through the socket. */
export async function pixelReader(display: XDisplay): Promise<ReadPixels> {
  const extension = await display.extension('shm').catch(() => null);
  const isUsable =
    extension !== null &&
    (await new Promise((resolve) => extension.usable!((_: unknown, ok: boolean) => resolve(ok))));
  let shared: SharedMemory | null = null;
  let buffer: Buffer = Buffer.alloc(0);

  return async (drawable, { x, y, width, height }) => {
    const size = width * height * 4;
    if (buffer.length < size) {
      shared?.detach();
      shared = isUsable
        ? await call<SharedMemory>((done) => extension.createSegment!(size, done))
        : null;
      buffer = shared?.buffer ?? Buffer.alloc(size);
    }
    const place = [drawable, x, y, width, height];
    if (shared) {
      const { getImage } = shared;
      await call((done) => getImage.call(shared, ...place, ALL_PLANES, AS_PIXELS, 0, done));
    } else {
      const image = display.request<{ data: Buffer }>('GetImage', AS_PIXELS, ...place, ALL_PLANES);
      (await image).data.copy(buffer);
    }
    return swapRedAndBlue(buffer.subarray(0, size));
  };
}

function call<T>(
  request: (done: (error: Error | null | undefined, answer: T) => void) => void,
): Promise<T> {
  return new Promise((resolve, reject) => {
    request((error, answer) => {
      if (error) reject(error);
      else resolve(answer);
      return true;
    });
  });
}

/** The server has blue first. */
function swapRedAndBlue(pixels: Buffer): Buffer {
  const words = new Uint32Array(pixels.buffer, pixels.byteOffset, pixels.length / 4);
  for (let i = 0; i < words.length; i++) {
    const word = words[i]!;
    words[i] = (word & 0xff00ff00) | ((word & 0xff) << 16) | ((word >>> 16) & 0xff);
  }
  return pixels;
}
