import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { SAMPLE_RATE, wavHeader } from '../main/recording/sound/wav';

// What a recording has left in a session's folder.

const CHUNK_SEC = 5;

/** A steady tone in pieces. */
export async function writeTone(
  folder: string,
  track: 'mic' | 'system',
  pitchHz: number,
  lengthSec: number,
): Promise<void> {
  await mkdir(join(folder, track));
  const samples = Int16Array.from({ length: CHUNK_SEC * SAMPLE_RATE }, (_, index) =>
    Math.round(8000 * Math.sin((2 * Math.PI * pitchHz * index) / SAMPLE_RATE)),
  );
  const wav = Buffer.concat([wavHeader(samples.byteLength), Buffer.from(samples.buffer)]);
  for (let index = 0; index < lengthSec / CHUNK_SEC; index++) {
    await writeFile(join(folder, track, `${String(index).padStart(6, '0')}.wav`), wav);
  }
}

/** One picture a second, each in a shade of its own, with an orange face at 1000, 200. */
export async function writeScreens(folder: string, count: number): Promise<void> {
  await mkdir(join(folder, 'screenshots'));
  const face = Buffer.from(
    '<svg width="1280" height="720"><circle cx="1000" cy="200" r="130" fill="#f80"/></svg>',
  );
  for (let index = 0; index < count; index++) {
    const background = { r: 40 * index, g: 90, b: 120 };
    const picture = sharp({ create: { width: 1280, height: 720, channels: 3, background } });
    await picture
      .composite([{ input: face }])
      .jpeg()
      .toFile(join(folder, 'screenshots', `${String(index).padStart(6, '0')}.jpg`));
  }
}
