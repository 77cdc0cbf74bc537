import { createListeners } from '../../core/listeners';
import { chunkPath, writeChunkFile } from './chunks';

export interface WrittenChunk {
  sessionId: string;
  index: number;
  path: string;
  bytes: number;
}

const LAST_INDEX = 999_999;

const written = createListeners<WrittenChunk>();

/** Hears of every microphone chunk once it is on disk. */
export const onMicChunk = written.add;

/** Doesn't ask whether the session is live: its last chunk may come after the end. */
export async function appendMicChunk(
  sessionId: string,
  index: number,
  wav: ArrayBuffer,
): Promise<{ path: string; bytes: number }> {
  if (!Number.isInteger(index) || index < 0 || index > LAST_INDEX) {
    throw new Error('invalid chunk index');
  }
  const path = chunkPath(sessionId, 'mic', index);
  await writeChunkFile(path, new Uint8Array(wav));
  const bytes = wav.byteLength;
  written.tell({ sessionId, index, path, bytes });
  return { path, bytes };
}
