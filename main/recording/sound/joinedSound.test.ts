import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { type Track, trackDir } from '../../store/sessionFolder';
import { writeSession } from '../../store/testSessions';
import { chunkPath } from './chunks';
import { concatSourceWav, mixSessionAudio } from './joinedSound';
import { BYTES_PER_SEC, SAMPLE_RATE, WAV_HEADER_BYTES, wavHeader } from './wav';

/** A chunk in which every sample has the same value. */
async function writeChunk(id: string, track: Track, index: number, seconds: number, value: number) {
  await mkdir(trackDir(id, track), { recursive: true });
  const samples = new Int16Array(seconds * SAMPLE_RATE).fill(value);
  const bytes = Buffer.from(samples.buffer);
  await writeFile(chunkPath(id, track, index), Buffer.concat([wavHeader(bytes.length), bytes]));
}

/** The value in the middle of each second. */
async function eachSecond(path: string): Promise<number[]> {
  const wav = await readFile(path);
  expect(wav.subarray(0, WAV_HEADER_BYTES)).toEqual(wavHeader(wav.length - WAV_HEADER_BYTES));
  const values = [];
  for (let at = WAV_HEADER_BYTES + BYTES_PER_SEC / 2; at < wav.length; at += BYTES_PER_SEC) {
    values.push(wav.readInt16LE(at));
  }
  return values;
}

test('a track is joined with silence for a lost chunk, and again only after a change', async () => {
  const id = 'joined';
  await writeSession(id);
  expect(await concatSourceWav(id, 'mic')).toBeNull();
  await writeChunk(id, 'mic', 0, 5, 1);
  await writeChunk(id, 'mic', 2, 5, 3);
  const joined = (await concatSourceWav(id, 'mic'))!;
  expect(joined).toMatchObject({ durationSec: 15, cached: false });
  expect(await eachSecond(joined.path)).toEqual([1, 1, 1, 1, 1, 0, 0, 0, 0, 0, 3, 3, 3, 3, 3]);

  expect(await concatSourceWav(id, 'mic')).toMatchObject({ durationSec: 15, cached: true });
  await writeChunk(id, 'mic', 3, 2, 4);
  const both = await Promise.all([concatSourceWav(id, 'mic'), concatSourceWav(id, 'mic')]);
  expect(both.map((one) => one?.durationSec)).toEqual([17, 17]);
  expect(both.filter((one) => one?.cached)).toHaveLength(1);
});

test('both tracks are summed without wrapping round; the longer one goes on alone', async () => {
  const id = 'mixed';
  await writeSession(id);
  await expect(mixSessionAudio(id)).rejects.toThrow('no audio chunks to mix');
  await writeChunk(id, 'mic', 0, 2, 30000);
  expect((await mixSessionAudio(id)).path).toMatch(/mic\.wav$/);
  await writeChunk(id, 'system', 0, 3, 30000);
  await writeChunk(id, 'system', 1, 12, -5);
  const mixed = await mixSessionAudio(id);
  expect(await eachSecond(mixed.path)).toEqual([32767, 32767, 30000, ...Array(12).fill(-5)]);
  expect(await mixSessionAudio(id)).toMatchObject({ cached: true, durationSec: 15 });
});
