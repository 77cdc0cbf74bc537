import { setTimeout as delay } from 'node:timers/promises';
import type { Image } from 'node-screenshots';
import { PICTURE_HEADER_BYTES } from '../captureAddress';
import type { AddressRequest, AddressResponse, Bounds } from '../index';
import { changedArea } from './changedArea';
import { findSource } from './screens';
import { type ContentWatch, watchContents } from './windowContents';

/**
 * Answers "<stream>?source=<capture source id>&width=<most>&height=<most>" with what has changed on
 * the screen or in the window since the stream's last picture: 204 when nothing has for a while, 404
 * once the source is gone. A page asks for one picture after the other, so none ever wait in a queue.
 */
export async function answerCaptureRequest(request: AddressRequest): Promise<AddressResponse> {
  const { pathname: key, searchParams: query } = new URL(request.path, 'https://x.invalid/');
  const stream = streams.get(key) ?? startStream(key, query.get('source') ?? '');
  stream.forgetLater.refresh();
  const most = { width: Number(query.get('width')), height: Number(query.get('height')) };
  const picture = await nextPicture(stream, most);
  if (picture === 'gone') forget(key);
  return {
    status: picture === 'gone' ? 404 : picture === 'unchanged' ? 204 : 200,
    headers: { 'access-control-allow-origin': '*', 'cache-control': 'no-store' },
    body: Buffer.isBuffer(picture) ? picture : '',
  };
}

interface Size {
  width: number;
  height: number;
}

interface Stream {
  sourceId: string;
  source: { captureImage(): Promise<Image> } | null;
  watch: Promise<ContentWatch>;
  last: (Size & { pixels: Buffer }) | null;
  lastChangeAt: number;
  takenAt: number;
  /** Not before this time is the next picture taken. */
  nextAt: number;
  forgetLater: NodeJS.Timeout;
}

const streams = new Map<string, Stream>();

const BUSY_INTERVAL_MS = 80;
/** The page repeats its picture at least this often, so that a recording keeps time. */
const UNCHANGED_AFTER_MS = 500;
/** Where nobody tells of changes, a screen on which nothing has moved for a while is looked at less often. */
const QUIET_INTERVAL_MS = 200;
const QUIET_AFTER_MS = 2000;
/** Some programs draw past the X server, and a screen can go away without a sign. */
const LOOK_ANYWAY_MS = 2000;
const FORGET_AFTER_MS = 10_000;
const JPEG_QUALITY = 88;

function startStream(key: string, sourceId: string): Stream {
  const windowId = /^window:(\d+)/.exec(sourceId)?.[1];
  const stream: Stream = {
    sourceId,
    source: null,
    watch: watchContents(windowId ? Number(windowId) : null),
    last: null,
    lastChangeAt: 0,
    takenAt: Number.NEGATIVE_INFINITY,
    nextAt: 0,
    forgetLater: setTimeout(() => forget(key), FORGET_AFTER_MS).unref(),
  };
  streams.set(key, stream);
  return stream;
}

function forget(key: string): void {
  const stream = streams.get(key);
  streams.delete(key);
  clearTimeout(stream?.forgetLater);
  stream?.watch.then(
    (watch) => watch.stop(),
    () => {},
  );
}

async function nextPicture(stream: Stream, most: Size): Promise<Buffer | 'unchanged' | 'gone'> {
  const watch = await stream.watch;
  const answerBy = performance.now() + UNCHANGED_AFTER_MS;
  for (let now = performance.now(); now < answerBy; now = performance.now()) {
    if (!isDue(stream, watch, now)) {
      await delay(20);
      continue;
    }
    if (now - stream.takenAt > LOOK_ANYWAY_MS) stream.source = null;
    stream.source ??= await findSource(stream.sourceId);
    if (!stream.source) return 'gone';
    const picture = await takePicture(stream, most).catch(() => {
      stream.source = null; // closed, resized or minimised
      return null;
    });
    stream.takenAt = performance.now();
    if (picture) stream.lastChangeAt = stream.takenAt;
    // Resting as long as it took leaves the processor to others.
    stream.nextAt = Math.max(now + BUSY_INTERVAL_MS, 2 * stream.takenAt - now);
    if (picture) return picture;
  }
  return 'unchanged';
}

function isDue(stream: Stream, watch: ContentWatch, now: number): boolean {
  if (now < stream.nextAt) return false;
  const sinceTaken = now - stream.takenAt;
  if (sinceTaken > LOOK_ANYWAY_MS) return true;
  return (
    watch.hasChanged() ??
    (sinceTaken > QUIET_INTERVAL_MS || now - stream.lastChangeAt < QUIET_AFTER_MS)
  );
}

/** What has changed since the last picture, or null. */
async function takePicture(stream: Stream, most: Size): Promise<Buffer | null> {
  const image = await stream.source!.captureImage();
  const { width, height } = image;
  const now = { width, height, pixels: await image.toRaw() };
  const { last } = stream;
  const area =
    last?.width === width && last.height === height
      ? changedArea(last.pixels, now.pixels, now)
      : { x: 0, y: 0, width, height };
  stream.last = now;
  return area && encode(now, area, shrinkFactor(now, most));
}

/** A whole number, so that a part fits into the picture to the pixel; the page scales the rest. */
function shrinkFactor({ width, height }: Size, most: Size): number {
  return Math.max(1, Math.floor(Math.max(width / most.width, height / most.height)) || 1);
}

async function encode(
  picture: Size & { pixels: Buffer },
  changed: Bounds,
  shrink: number,
): Promise<Buffer> {
  const { default: sharp } = await import('sharp');
  // The page blends the borders of a part that it scales, so some of what stayed goes with it.
  const [left, right] = stretch(changed.x, changed.width, picture.width, shrink);
  const [top, bottom] = stretch(changed.y, changed.height, picture.height, shrink);
  const raw = { width: picture.width, height: picture.height, channels: 4 } as const;
  const part = sharp(picture.pixels, { raw })
    .extract({ left, top, width: right - left, height: bottom - top })
    .removeAlpha();
  if (shrink > 1) part.resize((right - left) / shrink, (bottom - top) / shrink, { fit: 'fill' });
  const jpeg = await part.jpeg({ quality: JPEG_QUALITY }).toBuffer();
  const header = Buffer.alloc(PICTURE_HEADER_BYTES);
  [picture.width, picture.height, left, top].forEach((value, i) => {
    header.writeUInt16LE(Math.floor(value / shrink), i * 2);
  });
  return Buffer.concat([header, jpeg]);
}

const BORDER = 2;

/** Widens a stretch by the border, to multiples of `step`, within those that fit into `length`. */
function stretch(start: number, size: number, length: number, step: number): [number, number] {
  const end = Math.ceil((start + size + BORDER) / step) * step;
  const last = length - (length % step);
  const from = Math.max(0, Math.floor((start - BORDER) / step) * step);
  return [Math.min(from, last - step), Math.min(end, last)];
}
