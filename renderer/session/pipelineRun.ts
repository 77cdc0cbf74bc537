import { codeOf } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import type { Space } from '../../shared/session';
import type { TextKey } from '../../shared/translations';
import { withActiveJob } from '../data/activeJobsBus';
import { invoke } from '../data/bridge';
import { createStore, useStore } from '../data/createStore';
import { pipelineBus } from '../data/pipelineBus';
import { sessionsBus } from '../data/sessionsBus';
import { generateArtifact, jobLabelKey, leftUndone } from '../recording/afterStop';
import { looksDefaultTitle } from '../recording/defaultTitle';
import { ofReading } from './page';

/** A step of the way from the sound to the finished notes. */
export interface Phase {
  key: string;
  label: string;
}

export interface PhaseRun {
  phases: Phase[];
  /** The key of the running phase; null once the run has ended. */
  running: string | null;
  done: string[];
  /** How long each finished phase took. */
  log: { label: string; ms: number }[];
  endedAt: number | null;
}

/** The last run of each session that somebody asked for in this window; it goes on without its page. */
const runs = createStore<ReadonlyMap<string, PhaseRun>>(new Map());

export function usePhaseRun(sessionId: string): PhaseRun | null {
  return useStore(runs).get(sessionId) ?? null;
}

/** Runs these phases one after the other. The first that fails ends the run. */
export async function runPhases({
  session: { id: sessionId, title, space },
  phases,
  extractionId,
  transcribe,
}: {
  session: { id: string; title: string; space: Space };
  phases: Phase[];
  extractionId: string;
  /** Its failures are shown on the session's page; here they only end the run. */
  transcribe: () => Promise<{ isDone: boolean; error: string | null }>;
}): Promise<void> {
  if (runs.get().get(sessionId)?.running) return;
  let run: PhaseRun = {
    phases,
    running: null,
    done: [],
    log: [],
    endedAt: null,
  };
  const show = (changes: Partial<PhaseRun>) => {
    run = { ...run, ...changes };
    runs.set(new Map(runs.get()).set(sessionId, run));
  };
  const labels = phases.map(({ label }) => label);
  pipelineBus.start(sessionId, phases.length, title, labels, space);

  for (const [index, { key, label }] of phases.entries()) {
    show({ running: key });
    pipelineBus.step(index, label);
    const steps = { transcribe: key === 'transcribe', summarize: true, extract: true };
    leftUndone.set(sessionId, { steps });
    const startedAt = performance.now();
    try {
      if (key === 'transcribe') {
        const { isDone, error } = await transcribe();
        if (!isDone) {
          show({ running: null });
          // What the user stopped, or never let begin, is no failure.
          const hasFailed = error !== null && codeOf(error) !== 'cancelled';
          return hasFailed ? pipelineBus.fail(error) : pipelineBus.reset();
        }
      } else {
        await withActiveJob(
          { sessionId, sessionTitle: title, labelKey: labelKeyOf(key), extractionId },
          () => runPhase(sessionId, key, extractionId),
        );
      }
    } catch (failure) {
      show({ running: null });
      return pipelineBus.fail(messageOf(failure));
    }
    const ms = performance.now() - startedAt;
    show({ done: [...run.done, key], log: [...run.log, { label, ms }] });
    sessionsBus.emit(sessionId);
  }
  leftUndone.delete(sessionId);
  show({ running: null, endedAt: Date.now() });
  pipelineBus.finish();
  await retitleIfDefault(sessionId).catch(() => {});
}

function runPhase(sessionId: string, key: string, extractionId: string): Promise<unknown> {
  return key === 'refine'
    ? invoke('dictionary:applyToSession', { sessionId })
    : generateArtifact(sessionId, key, ofReading(extractionId));
}

function labelKeyOf(key: string): TextKey {
  return key === 'refine' ? 'jobs.label.refine' : jobLabelKey(key);
}

/** Only a title that the program made up is replaced. */
async function retitleIfDefault(sessionId: string): Promise<void> {
  const titleOf = async () => (await invoke('sessions:get', { sessionId })).session.title;
  if (!looksDefaultTitle(await titleOf())) return;
  const title = (await invoke('title:suggest', { sessionId })).title.trim();
  // Somebody may have typed one while the model was thinking.
  const current = await titleOf();
  if (!title || title === current.trim() || !looksDefaultTitle(current)) return;
  await invoke('sessions:updateTitle', { sessionId, title });
  sessionsBus.emit(sessionId);
}
