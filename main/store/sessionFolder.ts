import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { Session } from '../../shared/session';
import { changeJson, mustExist, sessionDir } from './foundations';
import { buildTimeline } from './timeline';

/** The microphone ("You") and the system's sound ("Others"); each has a folder of its name. */
export const TRACKS = ['mic', 'system'] as const;
export type Track = (typeof TRACKS)[number];

export function trackDir(sessionId: string, track: Track): string {
  return join(sessionDir(sessionId), track);
}

/** Begins the name of a folder that isn't a whole session yet; never that of a session. */
export const UNFINISHED = 'importing-';

/** Such as "20250602T093000-a1b2c3": the UTC time and three random bytes. */
export function newSessionId(now = new Date()): string {
  const time = now.toISOString().slice(0, 19).replace(/[-:]/g, '');
  return `${time}-${randomBytes(3).toString('hex')}`;
}

/**
 * Every change of an existing session record goes through here, so that none is lost. A missing or
 * invalid record fails and stays as it is. Answers the new record.
 */
export function updateSessionRecord(
  sessionId: string,
  change: (session: Session) => Session | undefined,
): Promise<Session> {
  return changeJson(join(sessionDir(sessionId), 'session.json'), Session, mustExist, change);
}

/** Doesn't wait: the timeline is derived, and is built again whenever it is missing. */
export function rebuildTimeline(sessionId: string): void {
  buildTimeline(sessionId).catch(() => {});
}
