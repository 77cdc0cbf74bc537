// Pictures are made small here, before they are sent, so that the main process only stores them.

const PHOTO_SIZE = 256;

/** The middle of a picture as a square JPEG: a data URL to show, and base64 to send. */
export async function normalizePhoto(source: File): Promise<{ dataUrl: string; base64: string }> {
  const image = await decode(source);
  const { naturalWidth: width, naturalHeight: height } = image;
  const side = Math.min(width, height);
  const { canvas, context } = newCanvas(PHOTO_SIZE, PHOTO_SIZE);
  const [x, y] = [(width - side) / 2, (height - side) / 2];
  context.drawImage(image, x, y, side, side, 0, 0, PHOTO_SIZE, PHOTO_SIZE);
  const dataUrl = canvas.toDataURL('image/jpeg', 0.85);
  return { dataUrl, base64: base64Of(dataUrl) };
}

/** A picture as a JPEG within `max` by `max` pixels; smaller ones keep their size. */
export async function fileToResizedJpegDataUrl(file: File, max: number): Promise<string> {
  const image = await decode(file);
  const { naturalWidth, naturalHeight } = image;
  const scale = Math.min(1, max / Math.max(naturalWidth, naturalHeight));
  const [width, height] = [naturalWidth, naturalHeight].map((side) =>
    Math.max(1, Math.round(side * scale)),
  ) as [number, number];
  const { canvas, context } = newCanvas(width, height);
  context.fillStyle = '#111'; // shines through transparent logos
  context.fillRect(0, 0, width, height);
  context.drawImage(image, 0, 0, width, height);
  return canvas.toDataURL('image/jpeg', 0.86);
}

export function base64Of(dataUrl: string): string {
  return dataUrl.slice(dataUrl.indexOf(',') + 1);
}

async function decode(file: File): Promise<HTMLImageElement> {
  const reader = new FileReader();
  const image = new Image();
  await new Promise<void>((resolve, reject) => {
    reader.onload = () => resolve();
    reader.onerror = () => reject(reader.error ?? new Error('read failed'));
    reader.readAsDataURL(file);
  });
  image.src = String(reader.result);
  try {
    await image.decode();
  } catch {
    throw new Error('image decode failed');
  }
  return image;
}

function newCanvas(width: number, height: number) {
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('no 2d context');
  context.imageSmoothingQuality = 'high';
  return { canvas, context };
}
