import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { Session } from '../../shared/session';
import { changeJson, sessionDir } from '../store/foundations';
import { buildTimeline } from '../store/timeline';

/** The microphone ("You") and the system's sound ("Others"); each has a folder of its name. */
export type Track = 'mic' | 'system';

export function trackDir(sessionId: string, track: Track): string {
  return join(sessionDir(sessionId), track);
}

/** Such as "20250602T093000-a1b2c3": the UTC time and three random bytes. */
export function newSessionId(now = new Date()): string {
  const time = now.toISOString().slice(0, 19).replace(/[-:]/g, '');
  return `${time}-${randomBytes(3).toString('hex')}`;
}

/**
 * Every change of an existing session record goes through here, so that none is lost.
 * The change may alter the record it is given, or return a new one.
 */
export function updateSessionRecord(
  sessionId: string,
  // biome-ignore lint/suspicious/noConfusingVoidType: a change that alters its argument returns nothing
  change: (session: Session) => Session | void,
): Promise<Session> {
  const path = join(sessionDir(sessionId), 'session.json');
  return changeJson(path, Session, refuse, (session) => change(session) ?? session);
}

function refuse(state: 'missing' | 'invalid', reason?: string): never {
  throw new Error(reason ?? `session.json: ${state}`);
}

/** Doesn't wait: the timeline is derived, and is built again whenever it is missing. */
export function rebuildTimeline(sessionId: string): void {
  buildTimeline(sessionId).catch(() => {});
}
