import { chunkPath, writeChunkFile } from './chunks';

export interface WrittenChunk {
  sessionId: string;
  index: number;
  path: string;
  bytes: number;
}

const LAST_INDEX = 999_999;

const listeners = new Set<(chunk: WrittenChunk) => void>();

/** Hears of every microphone chunk once it is on disk. */
export function onMicChunk(listener: (chunk: WrittenChunk) => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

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
  for (const listener of listeners) listener({ sessionId, index, path, bytes });
  return { path, bytes };
}
