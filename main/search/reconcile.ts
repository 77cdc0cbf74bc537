import { setTimeout as delay } from 'node:timers/promises';
import { onDeleted } from '../store/deletions';
import { assertSessionId, SESSION_ID_RE } from '../store/foundations';
import { askIndex } from './askIndex';
import { startPass } from './embeddings';

const FRESH_MS = 1500;
const LONGEST_WAIT_MS = 3000;

let run: Promise<void> | null = null;
let endedMs = Number.NEGATIVE_INFINITY;
/** When the index began empty that the last run has filled. */
let filledMadeMs = 0;

/**
 * Brings the index up to date with the session files, since nobody reports an edit to it. Calls
 * during a run get that run. `mayStart` says whether a model server may be started for it.
 */
export function reconcileIndex(mayStart = true): Promise<void> {
  run ??= reconcile(mayStart).finally(() => {
    run = null;
  });
  return run;
}

async function reconcile(mayStart: boolean): Promise<void> {
  const { changed, madeMs } = await askIndex('changedSessions');
  filledMadeMs = madeMs;
  // One request each, so that a search can come in between.
  for (const sessionId of changed) {
    if (SESSION_ID_RE.test(sessionId)) await askIndex('indexSession', sessionId);
  }
  endedMs = performance.now();
  void startPass(mayStart);
}

/**
 * Lets a search find what was edited a moment ago. It doesn't wait for thousands of new sessions,
 * and goes on with what is there when something is wrong.
 */
export async function catchUp(): Promise<void> {
  if (!run && performance.now() - endedMs < FRESH_MS) return;
  const caughtUp = reconcileIndex(false).catch((error) => {
    console.error(`[searchIndex] reconcile failed: ${error}`);
  });
  await Promise.race([caughtUp, delay(LONGEST_WAIT_MS, undefined, { ref: false })]);
}

/** False when the index has begun anew, and empty, since it was filled. */
export function isFilled(madeMs: number): boolean {
  if (madeMs === filledMadeMs) return true;
  endedMs = Number.NEGATIVE_INFINITY;
  return false;
}

export async function indexSession(sessionId: string): Promise<void> {
  assertSessionId(sessionId);
  await askIndex('indexSession', sessionId);
  void startPass(false);
}

export async function removeSession(sessionId: string): Promise<void> {
  assertSessionId(sessionId);
  await askIndex('removeSession', sessionId);
}

onDeleted('sessions', 'search index removeSession', removeSession);
