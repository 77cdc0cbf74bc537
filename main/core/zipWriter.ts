import { open, rm } from 'node:fs/promises';
import { posix } from 'node:path';
import { promisify } from 'node:util';
import { crc32, deflateRaw } from 'node:zlib';
import { moveIntoPlace } from './files';
import { isSafeZipPath } from './zipReader';

// Plain archives, which every program opens: no zip64, no encryption, no extra fields.

export interface ZipEntryInput {
  /** The path in the archive, with "/" between folders. */
  name: string;
  /** A function is called once all entries before this one are written. */
  data: Uint8Array | (() => Uint8Array | Promise<Uint8Array>);
  /** Absent: as the name suggests. */
  method?: ZipMethod;
  mtime?: Date;
}

export type ZipMethod = 'store' | 'deflate';

const LOCAL_SIGNATURE = 0x04034b50;
const CENTRAL_SIGNATURE = 0x02014b50;
const END_SIGNATURE = 0x06054b50;
const VERSION = 20;
const UTF8_NAMES = 0x0800;
const MOST_BYTES = 0xfffffffe;
const MOST_ENTRIES = 0xffff;

/** Their content is compressed already. */
const STORED = new Set(
  '.jpg .jpeg .png .gif .webp .m4a .mp3 .aac .mp4 .webm .pdf .zip .gz .zst'.split(' '),
);

/** The archive takes its place only when it is whole. */
export async function writeZipFile(
  destPath: string,
  entries: ZipEntryInput[],
): Promise<{ bytes: number }> {
  if (entries.length > MOST_ENTRIES) throw new Error('too many zip entries (zip64 unsupported)');
  const temporaryPath = `${destPath}.${process.pid}.tmp`;
  try {
    const file = await open(temporaryPath, 'w');
    let bytes = 0;
    try {
      const names = new Set<string>();
      const directory: Buffer[] = [];
      for (const entry of entries) {
        const { name, header, data } = await prepareEntry(entry, names);
        directory.push(centralHeader(header, bytes), name);
        for (const part of [localHeader(header), name, data]) {
          await file.writeFile(part);
          bytes += part.length;
        }
        if (bytes > MOST_BYTES) throw new Error('zip archive too large (zip64 unsupported)');
      }
      const central = Buffer.concat(directory);
      const end = endRecord(entries.length, central.length, bytes);
      await file.writeFile(Buffer.concat([central, end]));
      bytes += central.length + end.length;
    } finally {
      await file.close();
    }
    await moveIntoPlace(temporaryPath, destPath);
    return { bytes };
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(() => {});
    throw error;
  }
}

export function defaultZipMethod(name: string): ZipMethod {
  return STORED.has(posix.extname(name).toLowerCase()) ? 'store' : 'deflate';
}

async function prepareEntry(
  { name, data, method = defaultZipMethod(name), mtime = new Date() }: ZipEntryInput,
  names: Set<string>,
) {
  if (!isSafeZipPath(name)) throw new Error(`unsafe zip entry name: ${name}`);
  if (names.has(name)) throw new Error(`duplicate zip entry: ${name}`);
  names.add(name);
  const content = typeof data === 'function' ? await data() : data;
  const packed = method === 'store' ? content : await promisify(deflateRaw)(content);
  if (Math.max(content.length, packed.length) > MOST_BYTES) {
    throw new Error(`zip entry too large (zip64 unsupported): ${name}`);
  }
  const nameBytes = Buffer.from(name);
  return { name: nameBytes, header: commonHeader(), data: packed };

  /** What the local and the central header have in common, from "version needed" on. */
  function commonHeader(): Buffer {
    const { time, date } = dosDateTime(mtime);
    const header = Buffer.alloc(26);
    header.writeUInt16LE(VERSION, 0);
    header.writeUInt16LE(UTF8_NAMES, 2);
    header.writeUInt16LE(method === 'store' ? 0 : 8, 4);
    header.writeUInt16LE(time, 6);
    header.writeUInt16LE(date, 8);
    header.writeUInt32LE(crc32(content), 10);
    header.writeUInt32LE(packed.length, 14);
    header.writeUInt32LE(content.length, 18);
    header.writeUInt16LE(nameBytes.length, 22);
    return header;
  }
}

function localHeader(common: Buffer): Buffer {
  const signature = Buffer.alloc(4);
  signature.writeUInt32LE(LOCAL_SIGNATURE);
  return Buffer.concat([signature, common]);
}

function centralHeader(common: Buffer, offset: number): Buffer {
  const header = Buffer.alloc(46);
  header.writeUInt32LE(CENTRAL_SIGNATURE, 0);
  header.writeUInt16LE(VERSION, 4);
  common.copy(header, 6);
  header.writeUInt32LE(offset, 42);
  return header;
}

function endRecord(count: number, directoryBytes: number, directoryOffset: number): Buffer {
  const record = Buffer.alloc(22);
  record.writeUInt32LE(END_SIGNATURE, 0);
  record.writeUInt16LE(count, 8);
  record.writeUInt16LE(count, 10);
  record.writeUInt32LE(directoryBytes, 12);
  record.writeUInt32LE(directoryOffset, 16);
  return record;
}

/** Local time, to two seconds. */
export function dosDateTime(date: Date): { time: number; date: number } {
  const year = Math.min(Math.max(date.getFullYear(), 1980), 2107);
  return {
    time: date.getHours() * 2048 + date.getMinutes() * 32 + Math.floor(date.getSeconds() / 2),
    date: (year - 1980) * 512 + (date.getMonth() + 1) * 32 + date.getDate(),
  };
}
