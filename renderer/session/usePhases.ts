import type { Session } from '../../shared/session';
import { invoke } from '../data/bridge';
import { usePipelineRun } from '../data/pipelineBus';
import { nothing } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { phaseLabel } from '../recording/afterStop';
import type { SessionActions, SessionPageState } from './page';
import { type Phase, type PhaseRun, runPhases, usePhaseRun } from './pipelineRun';

const MEETING_PARTS = ['summary', 'tasks', 'decisions'];

/** The steps from the sound of a session to what its lens asks for. */
export function usePhases(
  session: Session,
  art: SessionPageState,
  actions: SessionActions,
  artifactTypeIds: string[] | null,
): {
  phases: Phase[];
  run: PhaseRun | null;
  isBusy: boolean;
  /** Runs these phases, counted from 0. Without `restart` the transcription goes on where it stopped. */
  start: (from: number, to: number, restart: boolean) => Promise<void>;
} {
  const run = usePhaseRun(session.id);
  const afterStop = usePipelineRun();
  const { value } = useLoaded('', () => invoke('artifactTypes:list', {}), nothing);
  const ids = artifactTypeIds?.length ? artifactTypeIds : MEETING_PARTS;
  const phases = ['transcribe', 'refine', ...ids].map((key) => {
    // What the user made up has no name in the catalog.
    const own = value?.artifactTypes.find(({ id, builtin }) => id === key && !builtin);
    return { key, label: own?.name ?? phaseLabel(key) };
  });
  return {
    phases,
    run,
    // The run after the recording works on the same files.
    isBusy:
      Boolean(run?.running) ||
      art.transcribing ||
      (afterStop.sessionId === session.id && afterStop.status === 'running'),
    async start(from, to, restart) {
      // Before anything says that it runs.
      if (from === 0 && restart && !(await actions.confirmRestart())) return;
      await runPhases({
        session,
        phases: phases.slice(from, Math.max(from, to) + 1),
        extractionId: art.currentExtractionId,
        transcribe: async () => {
          const isDone = await actions.transcribe({ restart, isConfirmed: true });
          return { isDone, error: art.now().transcribeError };
        },
      });
    },
  };
}
