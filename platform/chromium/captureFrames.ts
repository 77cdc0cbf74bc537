import { setTimeout as delay } from 'node:timers/promises';
import { PICTURE_HEADER_BYTES } from '../captureAddress';
import type { AddressRequest, AddressResponse, Bounds } from '../index';
import { type Change, openPictures, type Pictures, type Size } from './pictures';

/**
 * Answers "<stream>?source=<capture source id>&width=<most>&height=<most>&rate=<most a second>" with
 * what has changed on the screen or in the window since the stream's last picture: 204 when nothing
 * has for a while, 404 once the source is gone. A page asks for one picture after the other, so none
 * ever wait in a queue.
 */
export async function answerCaptureRequest(request: AddressRequest): Promise<AddressResponse> {
  const key = request.path;
  const query = new URLSearchParams(request.query);
  const stream = streams.get(key) ?? startStream(key, query);
  stream.forgetLater.refresh();
  const most = { width: Number(query.get('width')), height: Number(query.get('height')) };
  const picture = await nextPicture(stream, most);
  if (picture === 'gone') forget(key);
  return {
    status: picture === 'gone' ? 404 : picture ? 200 : 204,
    headers: { 'access-control-allow-origin': '*', 'cache-control': 'no-store' },
    body: Buffer.isBuffer(picture) ? picture : '',
  };
}

interface Stream {
  pictures: Promise<Pictures>;
  intervalMs: number;
  /** Not before this time is the next picture taken. */
  nextAt: number;
  forgetLater: NodeJS.Timeout;
}

const streams = new Map<string, Stream>();

const SHORTEST_INTERVAL_MS = 80;
/** The page repeats its picture at least this often, so that a recording keeps time. */
const UNCHANGED_AFTER_MS = 500;
const FORGET_AFTER_MS = 5000;
const JPEG_QUALITY = 88;

function startStream(key: string, query: URLSearchParams): Stream {
  const stream = {
    pictures: openPictures(query.get('source') ?? ''),
    intervalMs: Math.max(SHORTEST_INTERVAL_MS, 1000 / Number(query.get('rate'))),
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
  stream?.pictures.then(
    (pictures) => pictures.close(),
    () => {},
  );
}

async function nextPicture(stream: Stream, most: Size): Promise<Buffer | 'gone' | null> {
  const pictures = await stream.pictures;
  const answerBy = performance.now() + UNCHANGED_AFTER_MS;
  while (performance.now() < answerBy) {
    await delay(stream.nextAt - performance.now());
    const startedAt = performance.now();
    const change = await pictures.takeChange((area, whole) =>
      widen(area, whole, shrinkFactor(whole, most)),
    );
    const jpeg = change && change !== 'gone' ? await encode(change, most) : change;
    const now = performance.now();
    // Resting as long as it took leaves the processor to others.
    stream.nextAt = Math.max(startedAt + stream.intervalMs, now + (now - startedAt));
    if (jpeg) return jpeg;
  }
  return null;
}

/** A whole number, so that a part fits into the picture to the pixel; the page scales the rest. */
function shrinkFactor({ width, height }: Size, most: Size): number {
  return Math.max(1, Math.floor(Math.max(width / most.width, height / most.height)) || 1);
}

/** The page blends the borders of a part that it scales, so some of what stayed goes with it. */
function widen({ x, y, width, height }: Bounds, whole: Size, shrink: number): Bounds {
  const BORDER = 2;
  const down = (value: number) => Math.max(0, Math.floor((value - BORDER) / shrink) * shrink);
  const up = (value: number, most: number) =>
    Math.min(Math.ceil((value + BORDER) / shrink) * shrink, most - (most % shrink));
  const left = Math.min(down(x), whole.width - (whole.width % shrink) - shrink);
  const top = Math.min(down(y), whole.height - (whole.height % shrink) - shrink);
  return {
    x: left,
    y: top,
    width: up(x + width, whole.width) - left,
    height: up(y + height, whole.height) - top,
  };
}

async function encode({ whole, area, image }: Change, most: Size): Promise<Buffer> {
  const shrink = shrinkFactor(whole, most);
  if (shrink > 1) image.resize(area.width / shrink, area.height / shrink, { fit: 'fill' });
  const jpeg = await image.removeAlpha().jpeg({ quality: JPEG_QUALITY }).toBuffer();
  const header = Buffer.alloc(PICTURE_HEADER_BYTES);
  [whole.width, whole.height, area.x, area.y].forEach((value, i) => {
    header.writeUInt16LE(Math.floor(value / shrink), i * 2);
  });
  return Buffer.concat([header, jpeg]);
}
