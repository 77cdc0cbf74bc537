import { assertSessionId } from '../../store/foundations';

interface Run {
  cancel: AbortController;
  ended: Promise<unknown>;
}

const runs = new Map<string, Run>();

/** Runs the work unless the session is being transcribed already. */
export function runTranscription<T>(
  sessionId: string,
  work: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  assertNotTranscribing(sessionId);
  const cancel = new AbortController();
  const result = work(cancel.signal).finally(() => runs.delete(sessionId));
  runs.set(sessionId, { cancel, ended: result.catch(() => {}) });
  return result;
}

export function isTranscribing(sessionId: string): boolean {
  return runs.has(sessionId);
}

/** For whoever changes a transcript or cuts the sound: the run would write over it. */
export function assertNotTranscribing(sessionId: string): void {
  assertSessionId(sessionId);
  if (isTranscribing(sessionId)) {
    throw new Error('transcription already running for this session');
  }
}

/** Answers whether there was one. */
export function cancelTranscription(sessionId: string): boolean {
  assertSessionId(sessionId);
  const run = runs.get(sessionId);
  run?.cancel.abort();
  return run !== undefined;
}

/** Cancels, and settles when the session is free for the next run. */
export async function endTranscription(sessionId: string): Promise<void> {
  cancelTranscription(sessionId);
  await runs.get(sessionId)?.ended;
}
