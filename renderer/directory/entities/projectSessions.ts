import { invoke } from '../../data/bridge';
import { sessionsBus } from '../../data/sessionsBus';
import type { EntityRef } from '../entries';

/** A project has the sessions that mention it. */
export async function addToProject({ id, name }: EntityRef, sessionId: string): Promise<void> {
  const { mention } = await invoke('mentions:create', {
    ...{ sessionId, kind: 'project', name, projectId: id },
  });
  // A mention of that name keeps its link, be it to a project that was deleted since.
  if (mention.projectId !== id) {
    const patch = { projectId: id };
    await invoke('mentions:update', { sessionId, mentionId: mention.id, patch });
  }
  sessionsBus.emit(sessionId);
}
