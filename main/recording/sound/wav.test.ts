import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findPause, SAMPLE_RATE, sliceWav, toCanonicalWav, wavHeader } from './wav';

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'wav-'));
});
afterAll(() => rm(folder, { recursive: true }));

/** Counts up, so that every sample tells its place; silent from 2.0 to 2.4 s. */
const samples = Int16Array.from({ length: 4 * SAMPLE_RATE }, (_, i) =>
  i >= 2 * SAMPLE_RATE && i < 2.4 * SAMPLE_RATE ? 0 : 1000 + (i % 20000),
);
const data = Buffer.from(samples.buffer);

test('a slice begins and ends at the asked samples, within the file', async () => {
  const source = join(folder, 'source.wav');
  await writeFile(source, Buffer.concat([wavHeader(data.length), data]));
  const slice = async (fromSec: number, toSec: number) => {
    await sliceWav(source, fromSec, toSec, join(folder, 'slice.wav'));
    return readFile(join(folder, 'slice.wav'));
  };
  const middle = data.subarray(32000, 64000);
  expect(await slice(1, 2)).toEqual(Buffer.concat([wavHeader(middle.length), middle]));
  expect((await slice(3.5, 99)).length).toBe(44 + 16000);
  expect(await slice(99, 100)).toEqual(wavHeader(0));

  expect(await findPause(source, 1, 4)).toBeGreaterThan(2.14);
  expect(await findPause(source, 1, 4)).toBeLessThan(2.26);
});

test("a converter's file keeps its samples behind the plain header; another format is refused", async () => {
  const [source, dest] = [join(folder, 'converted.wav'), join(folder, 'plain.wav')];
  const plain = wavHeader(data.length);
  const filler = Buffer.concat([Buffer.from('FLLR'), Buffer.from([5, 0, 0, 0]), Buffer.alloc(6)]);
  const streamed = Buffer.from(plain);
  streamed.writeUInt32LE(0xffffffff, 40);
  const parts = [streamed.subarray(0, 36), filler, streamed.subarray(36), data];
  await writeFile(source, Buffer.concat(parts));
  await toCanonicalWav(source, dest);
  expect(await readFile(dest)).toEqual(Buffer.concat([plain, data]));

  plain.writeUInt32LE(48000, 24);
  await writeFile(source, Buffer.concat([plain, data]));
  await expect(toCanonicalWav(source, dest)).rejects.toThrow('not 16 kHz mono 16-bit PCM');
});
