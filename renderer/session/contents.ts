import { invoke } from '../data/bridge';
import { primaryArtifactTypeIds } from '../recording/afterStop';

export type Contents = Awaited<ReturnType<typeof readContents>>;

/**
 * All that the page shows of a session, read at once so that it appears at once. A reading that can't
 * be read is null: nothing offers to make it anew, which would replace it.
 */
export async function readContents(sessionId: string) {
  const orNull = <T>(read: Promise<T>) => read.catch(() => null);
  const [{ transcript }, artifactTypeIds, summary, tasks, decisions] = await Promise.all([
    invoke('transcription:get', { sessionId }),
    primaryArtifactTypeIds(sessionId),
    orNull(invoke('summary:get', { sessionId })),
    orNull(invoke('tasks:get', { sessionId })),
    orNull(invoke('decisions:get', { sessionId })),
  ]);
  return { transcript, artifactTypeIds, summary, tasks, decisions };
}
