import type { GenericArtifactItemWire } from '../../../shared/records';
import { invoke } from '../../data/bridge';
import { oneSession } from '../../data/sessionsBus';
import { useLoaded } from '../../data/useLoaded';
import { ofReading } from '../page';

/** How the terms of a reading belong together; unknown until the first answer. */
export function useConceptRelations(
  sessionId: string,
  extractionId: string,
): GenericArtifactItemWire[] | undefined {
  const { value } = useLoaded(
    `${sessionId} ${extractionId}`,
    async () => {
      const reading = { sessionId, ...ofReading(extractionId) };
      const { artifact } = await invoke('artifact:get', {
        ...reading,
        artifactTypeId: 'concept_relations',
      });
      return artifact?.items ?? [];
    },
    oneSession(sessionId),
  );
  return value;
}
