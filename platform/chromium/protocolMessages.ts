import type { Readable } from 'node:stream';

/**
 * The messages of the debugging protocol in the browser's own binary form, a dialect of CBOR. Long
 * ones pass several times as fast as in JSON, which the browser translates letter by letter. Every
 * object and list lies in an envelope that begins with its length.
 */
const ENVELOPE = [0xd8, 0x18, 0x5a];
const ENVELOPE_BYTES = ENVELOPE.length + 4;
const MAP = 0xbf;
const LIST = 0x9f;
const END = 0xff;
const BINARY = 0xd6;
const FALSE = 0xf4;
const TRUE = 0xf5;
const NULL = 0xf6;
const DOUBLE = 0xfb;

const UNSIGNED = 0;
const NEGATIVE = 1;
const BYTES = 2; // without a mark: text in UTF-16
const TEXT = 3;

const SCRATCH_BYTES = 1 << 20;
let scratch = Buffer.allocUnsafe(SCRATCH_BYTES);
let at = 0;

/** Keys that are undefined are left out. A buffer stands where the protocol describes base64. */
export function encodeMessage(message: object): Buffer {
  at = 0;
  write(message);
  if (at < SCRATCH_BYTES) return Buffer.from(scratch.subarray(0, at));
  const encoded = scratch.subarray(0, at); // a long one goes as it is, and isn't kept
  scratch = Buffer.allocUnsafe(SCRATCH_BYTES);
  return encoded;
}

function write(value: unknown): void {
  if (typeof value === 'string') {
    const length = Buffer.byteLength(value);
    writeLength(TEXT, length);
    makeRoom(length);
    at += scratch.write(value, at);
  } else if (typeof value === 'number') {
    writeNumber(value);
  } else if (typeof value === 'boolean') {
    writeByte(value ? TRUE : FALSE);
  } else if (value instanceof Uint8Array) {
    writeByte(BINARY);
    writeLength(BYTES, value.length);
    makeRoom(value.length);
    scratch.set(value, at);
    at += value.length;
  } else if (typeof value === 'object' && value !== null) {
    writeEnvelope(value);
  } else {
    writeByte(NULL);
  }
}

function writeEnvelope(value: object): void {
  makeRoom(ENVELOPE_BYTES);
  scratch.set(ENVELOPE, at);
  const lengthAt = at + ENVELOPE.length;
  at += ENVELOPE_BYTES;
  if (Array.isArray(value)) {
    writeByte(LIST);
    value.forEach(write);
  } else {
    writeByte(MAP);
    for (const [key, part] of Object.entries(value)) {
      if (part === undefined) continue;
      write(key);
      write(part);
    }
  }
  writeByte(END);
  scratch.writeUInt32BE(at - lengthAt - 4, lengthAt);
}

function writeNumber(value: number): void {
  if (Number.isInteger(value) && Math.abs(value) < 2 ** 31) {
    if (value < 0) writeLength(NEGATIVE, -1 - value);
    else writeLength(UNSIGNED, value);
    return;
  }
  makeRoom(9);
  scratch[at] = DOUBLE;
  scratch.writeDoubleBE(value, at + 1);
  at += 9;
}

function writeLength(kind: number, length: number): void {
  makeRoom(5);
  if (length < 24) {
    scratch[at++] = (kind << 5) | length;
  } else if (length < 1 << 16) {
    scratch[at] = (kind << 5) | 25;
    at = scratch.writeUInt16BE(length, at + 1);
  } else {
    scratch[at] = (kind << 5) | 26;
    at = scratch.writeUInt32BE(length, at + 1);
  }
}

function writeByte(byte: number): void {
  makeRoom(1);
  scratch[at++] = byte;
}

function makeRoom(bytes: number): void {
  if (at + bytes <= scratch.length) return;
  const larger = Buffer.allocUnsafe(Math.max(scratch.length * 2, at + bytes));
  scratch.copy(larger, 0, 0, at);
  scratch = larger;
}

/** Parts of a message are joined once it is there whole. */
export function readMessages(stream: Readable, onMessage: (message: unknown) => void): void {
  let parts: Buffer[] = [];
  let available = 0;
  stream.on('data', (data: Buffer) => {
    parts.push(data);
    available += data.length;
    while (available >= ENVELOPE_BYTES) {
      if (parts[0]!.length < ENVELOPE_BYTES) parts = [Buffer.concat(parts)];
      const length = ENVELOPE_BYTES + parts[0]!.readUInt32BE(ENVELOPE.length);
      if (available < length) return;
      const all = parts.length === 1 ? parts[0]! : Buffer.concat(parts);
      available -= length;
      parts = available > 0 ? [all.subarray(length)] : [];
      onMessage(decodeMessage(all.subarray(0, length)));
    }
  });
}

export function decodeMessage(bytes: Buffer): unknown {
  let at = 0;

  function readLength(head: number): number {
    const size = head & 31;
    if (size < 24) return size;
    if (size === 24) return bytes[at++]!;
    const width = size === 25 ? 2 : size === 26 ? 4 : 8;
    at += width;
    return width === 8
      ? Number(bytes.readBigUInt64BE(at - 8))
      : bytes.readUIntBE(at - width, width);
  }

  function readText(length: number, encoding: BufferEncoding): string {
    at += length;
    return bytes.toString(encoding, at - length, at);
  }

  function read(): unknown {
    const head = bytes[at++]!;
    switch (head) {
      case ENVELOPE[0]:
        at += ENVELOPE_BYTES - 1;
        return read();
      case MAP: {
        const map: Record<string, unknown> = {};
        while (bytes[at] !== END) map[read() as string] = read();
        at++;
        return map;
      }
      case LIST: {
        const list: unknown[] = [];
        while (bytes[at] !== END) list.push(read());
        at++;
        return list;
      }
      case BINARY:
        return readText(readLength(bytes[at++]!), 'base64');
      case FALSE:
        return false;
      case TRUE:
        return true;
      case NULL:
        return null;
      case DOUBLE:
        at += 8;
        return bytes.readDoubleBE(at - 8);
    }
    const length = readLength(head);
    switch (head >> 5) {
      case UNSIGNED:
        return length;
      case NEGATIVE:
        return -1 - length;
      case BYTES:
        return readText(length, 'utf16le');
      case TEXT:
        return readText(length, 'utf8');
    }
    throw new Error(`the browser sent something unknown: ${head}`);
  }

  return read();
}
