import type { Space } from '../../shared/session';
import { invoke } from '../data/bridge';
import { sessionsBus } from '../data/sessionsBus';

/** The session leaves the folders of the space it was in. A failure shows by itself: it stays. */
export function moveToSpace(sessionId: string, space: Space): void {
  invoke('sessions:setSpace', { sessionId, space }).then(
    () => sessionsBus.emit(sessionId),
    () => {},
  );
}

/** Shows the session's folder in the file manager. */
export function revealSession(sessionId: string): void {
  invoke('sessions:reveal', { sessionId }).catch(() => {});
}
