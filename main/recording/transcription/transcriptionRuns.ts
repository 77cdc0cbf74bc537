import { cancelUse, claimSession, isInUse } from '../../store/sessionUse';

/** Runs the work unless the session is being transcribed already. */
export async function runTranscription<T>(
  sessionId: string,
  work: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const cancel = new AbortController();
  const letGo = claimSession(sessionId, 'transcription', () => cancel.abort());
  try {
    return await work(cancel.signal);
  } finally {
    letGo();
  }
}

export function isTranscribing(sessionId: string): boolean {
  return isInUse(sessionId, 'transcription');
}

/** Answers whether there was one. */
export function cancelTranscription(sessionId: string): boolean {
  return cancelUse(sessionId, 'transcription');
}
