import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { crc32 } from 'node:zlib';
import { getFileNameLowLevel, openPromise } from 'yauzl';

const MOST_BYTES = 64 * 1024 * 1024;

export class ZipPathError extends Error {
  override name = 'ZipPathError';
  constructor(readonly entryName: string) {
    super(`unsafe zip entry path: ${entryName}`);
  }
}

export class ZipSizeError extends Error {
  override name = 'ZipSizeError';
  constructor(readonly entryName: string) {
    super(`zip entry size mismatch: ${entryName}`);
  }
}

/** False for every name that could lead out of the folder it is unpacked into. */
export function isSafeZipPath(name: string): boolean {
  return (
    name.length <= 1024 &&
    !/^[a-z]:|[\\\0]/i.test(name) &&
    name.split('/').every((segment) => segment !== '' && segment !== '.' && segment !== '..')
  );
}

/** Small files of an archive, by name; those that it doesn't hold are absent. */
export async function readZipEntries(
  path: string,
  wanted: ReadonlySet<string>,
  { maxBytes = MOST_BYTES } = {},
): Promise<Map<string, Buffer>> {
  const found = new Map<string, Buffer>();
  for await (const { name, bytes, checksum, open } of safeFiles(path)) {
    if (!wanted.has(name)) continue;
    if (bytes > maxBytes) throw new Error(`zip entry too large: ${name} (${bytes} bytes)`);
    const content = await buffer(await open());
    // The reader doesn't look at it, and a damaged text may still be one.
    if (crc32(content) !== checksum) throw new Error(`damaged zip entry: ${name}`);
    found.set(name, content);
  }
  return found;
}

export interface Extracted {
  bytes: number;
  /** In lower-case hex digits. */
  sha256: string;
}

/**
 * Unpacks the allowed files into a folder. When it fails a half-written file stays there, so that
 * callers use a folder that they remove.
 */
export async function extractZipTo(
  path: string,
  destDir: string,
  allowlist: Pick<ReadonlySet<string>, 'has'>,
  {
    expectedBytes = new Map(),
    signal,
  }: { expectedBytes?: ReadonlyMap<string, number>; signal?: AbortSignal } = {},
): Promise<{ extracted: Map<string, Extracted>; skipped: string[] }> {
  const extracted = new Map<string, Extracted>();
  const skipped: string[] = [];
  for await (const { name, bytes, open } of safeFiles(path)) {
    if (!allowlist.has(name)) {
      skipped.push(name);
      continue;
    }
    // The reader fails a file that turns out to be longer than the archive says.
    if (bytes !== (expectedBytes.get(name) ?? bytes)) throw new ZipSizeError(name);
    const destination = join(destDir, ...name.split('/'));
    await mkdir(dirname(destination), { recursive: true });
    const hash = createHash('sha256');
    await pipeline(
      await open(),
      async function* (chunks: AsyncIterable<Buffer>) {
        for await (const chunk of chunks) {
          hash.update(chunk);
          yield chunk;
        }
      },
      createWriteStream(destination),
      { signal },
    );
    extracted.set(name, { bytes, sha256: hash.digest('hex') });
  }
  return { extracted, skipped };
}

async function* safeFiles(path: string): AsyncGenerator<ZipEntry> {
  for await (const entry of zipEntries(path)) {
    const { name, isFolder } = entry;
    if (!isSafeZipPath(isFolder ? name.slice(0, -1) : name)) throw new ZipPathError(name);
    if (!isFolder) yield entry;
  }
}

export interface ZipEntry {
  /** As it stands in the archive: it may be no safe path. */
  name: string;
  isFolder: boolean;
  /** As the archive says; the content fails when it has another size. */
  bytes: number;
  /** CRC-32 of the content, as the archive says. */
  checksum: number;
  open(): Promise<Readable>;
}

/** In the archive's order. It is closed when the walk ends. */
export async function* zipEntries(path: string): AsyncGenerator<ZipEntry> {
  // The names are decoded here, since the library would make folders of backslashes.
  const zip = await openPromise(path, { decodeStrings: false });
  for await (const entry of zip.eachEntry()) {
    const { generalPurposeBitFlag, fileNameRaw, extraFields, uncompressedSize } = entry;
    const name = getFileNameLowLevel(generalPurposeBitFlag, fileNameRaw, extraFields, true);
    yield {
      name,
      isFolder: name.endsWith('/'),
      bytes: uncompressedSize,
      checksum: entry.crc32,
      open: () => zip.openReadStreamPromise(entry),
    };
  }
}
