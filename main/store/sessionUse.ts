import { failure } from '../../shared/failures';
import { assertSessionId } from './foundations';

// Who is at work on a session for longer than one change of a file. Whoever is claims the session
// and lets it go; edits, deletion and the like ask here first.

export type SessionUse = 'recording' | 'transcription';

const REFUSALS: Record<SessionUse, string> = {
  recording: 'this session is being recorded',
  transcription: 'transcription already running for this session',
};

interface Claim {
  cancel: () => void;
  over: Promise<void>;
}

const claims = new Map<string, Claim>();

/** Fails when the session has such a use already. Answers how to let it go. */
export function claimSession(
  sessionId: string,
  use: SessionUse,
  cancel: () => void = () => {},
): () => void {
  assertNotInUse(sessionId, use);
  const key = keyOf(sessionId, use);
  let letGo = () => {};
  const over = new Promise<void>((resolve) => {
    letGo = () => {
      claims.delete(key);
      resolve();
    };
  });
  claims.set(key, { cancel, over });
  return letGo;
}

export function isInUse(sessionId: string, use: SessionUse): boolean {
  return claims.has(keyOf(sessionId, use));
}

/** For whoever changes files that such a use would write over. */
export function assertNotInUse(sessionId: string, use: SessionUse): void {
  assertSessionId(sessionId);
  if (isInUse(sessionId, use)) throw failure('session-busy', REFUSALS[use]);
}

/** Answers whether there was one. It may take a while to end: see `endUse`. */
export function cancelUse(sessionId: string, use: SessionUse): boolean {
  assertSessionId(sessionId);
  const claim = claims.get(keyOf(sessionId, use));
  claim?.cancel();
  return claim !== undefined;
}

/** Cancels, and settles when the session is free. */
export async function endUse(sessionId: string, use: SessionUse): Promise<void> {
  const claim = claims.get(keyOf(sessionId, use));
  claim?.cancel();
  await claim?.over;
}

function keyOf(sessionId: string, use: SessionUse): string {
  return `${use} ${sessionId}`;
}
