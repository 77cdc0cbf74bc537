import { codeOf } from '../../shared/failures';
import { invoke } from '../data/bridge';
import { createStore } from '../data/createStore';
import type { MicChunk } from './useMicCapture';

const RETRY_MS = 3000;

/** Ended recordings whose last sound can't be written, as on a full disk. It is kept here until it can. */
export const unsavedSound = createStore<ReadonlySet<string>>(new Set());

const saving = new Map<string, Promise<void>>();

/** Settles once all of it is on disk, or the recording was deleted. */
export function saveSound(sessionId: string, chunks: MicChunk[]): Promise<void> {
  const running = saving.get(sessionId);
  if (running) return running;
  const saved = writeAll(sessionId, chunks).finally(() => {
    saving.delete(sessionId);
    unsavedSound.set(new Set([...unsavedSound.get()].filter((id) => id !== sessionId)));
  });
  saving.set(sessionId, saved);
  return saved;
}

async function writeAll(sessionId: string, chunks: MicChunk[]): Promise<void> {
  for (const { index, wav } of chunks) {
    while (!(await write(sessionId, index, wav))) {
      unsavedSound.set(new Set([...unsavedSound.get(), sessionId]));
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
  }
}

async function write(sessionId: string, index: number, wav: ArrayBuffer): Promise<boolean> {
  try {
    await invoke('recording:appendMicChunk', { sessionId, index, wav });
    return true;
  } catch (error) {
    return codeOf(error) === 'ENOENT';
  }
}
