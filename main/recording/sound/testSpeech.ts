import { mkdir, writeFile } from 'node:fs/promises';
import { type SpokenWord, speechSamples } from '../../../test/standIn/speech';
import { type Track, trackDir } from '../../store/sessionFolder';
import { CHUNK_SAMPLES, chunkPath } from './chunks';
import { wavHeader } from './wav';

/** For tests: a recorded track, in chunks as a recording leaves them. */
export async function recordSpeech(
  sessionId: string,
  track: Track,
  words: SpokenWord[],
  lengthSec?: number,
): Promise<void> {
  await mkdir(trackDir(sessionId, track), { recursive: true });
  const samples = speechSamples(words, lengthSec);
  const chunkBytes = 2 * CHUNK_SAMPLES;
  for (let index = 0; index * chunkBytes < samples.length; index++) {
    const part = samples.subarray(index * chunkBytes, (index + 1) * chunkBytes);
    const wav = Buffer.concat([wavHeader(part.length), part]);
    await writeFile(chunkPath(sessionId, track, index), wav);
  }
}
