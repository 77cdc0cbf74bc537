import type { Pixels } from './pixels';

export interface PictureRequest {
  pixels: Pixels;
  maxWidth: number;
  /** 0 to 1. */
  quality: number;
  /** Gets the JPEG picture's bytes. */
  reply: MessagePort;
}

const whole = new OffscreenCanvas(1, 1);
const small = new OffscreenCanvas(1, 1);

self.onmessage = async ({ data }: MessageEvent<PictureRequest>) => {
  const { pixels, maxWidth, quality, reply } = data;
  const canvas = scaledDown(pixels, maxWidth);
  const picture = await canvas.convertToBlob({ type: 'image/jpeg', quality });
  const jpeg = await picture.arrayBuffer();
  reply.postMessage(jpeg, [jpeg]);
};

/** Pictures are made smaller, never larger. */
function scaledDown({ data, width, height }: Pixels, maxWidth: number): OffscreenCanvas {
  contextOf(whole, width, height).putImageData(new ImageData(data, width, height), 0, 0);
  if (width <= maxWidth) return whole;
  const smallHeight = Math.max(1, Math.round((height * maxWidth) / width));
  contextOf(small, maxWidth, smallHeight).drawImage(whole, 0, 0, maxWidth, smallHeight);
  return small;
}

function contextOf(canvas: OffscreenCanvas, width: number, height: number) {
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d', { alpha: false, willReadFrequently: true })!;
  context.imageSmoothingQuality = 'high';
  return context;
}
