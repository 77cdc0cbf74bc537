import { createReadStream, createWriteStream } from 'node:fs';
import { type FileHandle, open, stat, writeFile } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';

/** Every recorded WAV file is mono, signed 16-bit, with nothing before its samples but this header. */
export const SAMPLE_RATE = 16000;
export const BYTES_PER_SEC = 32000;
export const WAV_HEADER_BYTES = 44;

const PCM = 1;
const EXTENSIBLE = 0xfffe;
const PAUSE_SEC = 0.3;

export function wavHeader(dataBytes: number): Buffer {
  const header = Buffer.alloc(WAV_HEADER_BYTES);
  header.write('RIFF', 0, 'latin1');
  header.writeUInt32LE(36 + dataBytes, 4);
  header.write('WAVEfmt ', 8, 'latin1');
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(PCM, 20);
  header.writeUInt16LE(1, 22);
  header.writeUInt32LE(SAMPLE_RATE, 24);
  header.writeUInt32LE(BYTES_PER_SEC, 28);
  header.writeUInt16LE(2, 32);
  header.writeUInt16LE(16, 34);
  header.write('data', 36, 'latin1');
  header.writeUInt32LE(dataBytes, 40);
  return header;
}

export function wavSeconds(fileBytes: number): number {
  return Math.max(0, fileBytes - WAV_HEADER_BYTES) / BYTES_PER_SEC;
}

/** Copies a stretch of a recorded WAV file into a new one, cut at whole samples. */
export async function sliceWav(
  source: string,
  fromSec: number,
  toSec: number,
  dest: string,
): Promise<void> {
  const [from, to] = await sampleBytes(source, fromSec, toSec);
  await copySamples(source, from, to - from, dest);
}

/** The middle, in seconds, of the quietest 300 ms of a stretch: where a track can be cut. */
export async function findPause(wavPath: string, fromSec: number, toSec: number): Promise<number> {
  const [from, to] = await sampleBytes(wavPath, fromSec, toSec);
  const file = await open(wavPath);
  try {
    const samples = Buffer.alloc(to - from);
    const { bytesRead } = await file.read(samples, 0, samples.length, from);
    const start = (from - WAV_HEADER_BYTES) / BYTES_PER_SEC;
    return start + quietestMiddleSec(samples.subarray(0, bytesRead));
  } finally {
    await file.close();
  }
}

/**
 * Writes the samples of a WAV file that some converter made behind the plain header.
 * Converters put filler chunks before the samples, and leave sizes open when they stream.
 */
export async function toCanonicalWav(source: string, dest: string): Promise<void> {
  const file = await open(source);
  let samples: { start: number; bytes: number };
  try {
    samples = await findSamples(file);
  } finally {
    await file.close();
  }
  await copySamples(source, samples.start, samples.bytes, dest);
}

/** Whether the samples are such as ours, whatever else the file holds. */
export async function isPlainWav(path: string): Promise<boolean> {
  const file = await open(path);
  try {
    return await findSamples(file).then(
      () => true,
      () => false,
    );
  } finally {
    await file.close();
  }
}

/** The file positions of a stretch, clamped to the samples that are there. */
async function sampleBytes(path: string, fromSec: number, toSec: number) {
  const { size } = await stat(path);
  const end = Math.max(WAV_HEADER_BYTES, size - ((size - WAV_HEADER_BYTES) % 2));
  const position = (sec: number) =>
    Math.min(end, WAV_HEADER_BYTES + 2 * Math.round(Math.max(0, sec) * SAMPLE_RATE));
  const from = position(fromSec);
  return [from, Math.max(from, position(toSec))] as const;
}

async function copySamples(source: string, start: number, bytes: number, dest: string) {
  await writeFile(dest, wavHeader(bytes));
  if (bytes === 0) return;
  await pipeline(
    createReadStream(source, { start, end: start + bytes - 1, highWaterMark: 1 << 20 }),
    createWriteStream(dest, { flags: 'a' }),
  );
}

function quietestMiddleSec(samples: Buffer): number {
  const stepBytes = BYTES_PER_SEC / 100;
  const steps: number[] = [];
  for (let at = 0; at + stepBytes <= samples.length; at += stepBytes) {
    let energy = 0;
    for (let i = at; i < at + stepBytes; i += 2) energy += samples.readInt16LE(i) ** 2;
    steps.push(energy);
  }
  const width = PAUSE_SEC * 100;
  if (steps.length <= width) return samples.length / BYTES_PER_SEC / 2;

  let energy = steps.slice(0, width).reduce((sum, step) => sum + step, 0);
  let quietest = { energy, at: 0 };
  for (let at = 1; at + width <= steps.length; at++) {
    energy += steps[at + width - 1]! - steps[at - 1]!;
    if (energy < quietest.energy) quietest = { energy, at };
  }
  return (quietest.at + width / 2) / 100;
}

async function findSamples(file: FileHandle): Promise<{ start: number; bytes: number }> {
  const { size } = await file.stat();
  const head = await readAt(file, 0, 12);
  if (head.toString('latin1', 0, 4) !== 'RIFF' || head.toString('latin1', 8, 12) !== 'WAVE') {
    throw new Error('not a WAV file');
  }
  let isRightFormat = false;
  for (let at = 12; at + 8 <= size; ) {
    const chunk = await readAt(file, at, 8);
    const name = chunk.toString('latin1', 0, 4);
    const bytes = chunk.readUInt32LE(4);
    if (name === 'fmt ')
      isRightFormat = isOurFormat(await readAt(file, at + 8, Math.min(bytes, 40)));
    if (name === 'data') {
      if (!isRightFormat) throw new Error('WAV file is not 16 kHz mono 16-bit PCM');
      const there = size - at - 8;
      // A streamed file says 0 or the largest number: its samples go on to the end.
      const length = bytes === 0 ? there : Math.min(bytes, there);
      return { start: at + 8, bytes: length - (length % 2) };
    }
    at += 8 + bytes + (bytes % 2);
  }
  throw new Error('WAV file holds no samples');
}

function isOurFormat(format: Buffer): boolean {
  if (format.length < 16) return false;
  const tag = format.readUInt16LE(0);
  const encoding = tag === EXTENSIBLE && format.length >= 26 ? format.readUInt16LE(24) : tag;
  return (
    encoding === PCM &&
    format.readUInt16LE(2) === 1 &&
    format.readUInt32LE(4) === SAMPLE_RATE &&
    format.readUInt16LE(14) === 16
  );
}

async function readAt(file: FileHandle, position: number, bytes: number): Promise<Buffer> {
  const buffer = Buffer.alloc(bytes);
  const { bytesRead } = await file.read(buffer, 0, bytes, position);
  return buffer.subarray(0, bytesRead);
}
