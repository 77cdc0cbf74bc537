import { createWriteStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { Decompress } from 'fzstd';

export class TooLarge extends Error {}

/** Some hundred bytes can stand for any number of gigabytes. */
export async function writeUpTo(
  limit: number,
  content: AsyncIterable<Uint8Array>,
  path: string,
): Promise<void> {
  let bytes = 0;
  await pipeline(
    content,
    async function* (chunks: AsyncIterable<Uint8Array>) {
      for await (const chunk of chunks) {
        bytes += chunk.length;
        if (bytes > limit) throw new TooLarge(`the deck unpacks to more than ${limit} bytes`);
        yield chunk;
      }
    },
    createWriteStream(path),
  );
}

export async function readUpTo(limit: number, path: string): Promise<Uint8Array> {
  const { size } = await stat(path);
  if (size > limit) throw new TooLarge(`the deck's list of media has ${size} bytes`);
  return readFile(path);
}

/** Bytes that are handed to the decompressor at once: each three may stand for 128 KiB. */
const PIECE = 1024;

export async function* unzstd(packed: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  let ready: Uint8Array[] = [];
  let isFirst = true;
  const decompress = new Decompress((chunk) => ready.push(chunk));
  for await (const chunk of packed) {
    if (isFirst && looksBackTooFar(chunk)) throw new TooLarge('the deck needs too much memory');
    isFirst = false;
    for (let at = 0; at < chunk.length; at += PIECE) {
      decompress.push(chunk.subarray(at, at + PIECE));
      yield* ready;
      ready = [];
    }
  }
  decompress.push(new Uint8Array(), true);
  yield* ready;
}

/** Of what is unpacked up to 128 MiB stay at hand, as in other programs; a header can ask for terabytes. */
function looksBackTooFar(header: Uint8Array): boolean {
  const hasWindow = (header[4]! & 0x20) === 0;
  return hasWindow && header[5]! >> 3 > 17;
}
