import { useEffect, useState } from 'react';
import { languageCode } from '../../shared/choices';
import { codeOf } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import type { Session } from '../../shared/session';
import { useActiveJobs, withActiveJob } from '../data/activeJobsBus';
import { invoke } from '../data/bridge';
import { usePipelineRun } from '../data/pipelineBus';
import { sessionsBus } from '../data/sessionsBus';
import { useAiStatus } from '../parts/AiStatus';
import {
  afterStopKicked,
  phaseLabel,
  retryAfterStopArtifacts,
  runAfterStopOnce,
} from '../recording/afterStop';

/** How a part of the session's page comes into being. */
export interface Work {
  isBusy: boolean;
  /** Its place in the run that follows a recording; null when there is none. */
  phase: Phase | null;
  error: string | null;
  /** Makes the part, or makes it again. */
  run: () => void;
}

type Phase = 'queued' | 'current' | 'done' | 'failed';

/** What the language model writes about a session. */
export type Reading = 'summary' | 'tasks' | 'decisions';

/** The work on a reading, whether this page asked for it or it followed the recording. */
export function useReading({ id: sessionId, title }: Session, reading: Reading): Work {
  const { requireAi, reportError } = useAiStatus();
  const labelKey = `jobs.label.${reading}`;
  const isBusy = useIsBusy(sessionId, labelKey);
  const { phase, error: leftUndone } = usePhase(sessionId, reading);
  const [failure, setFailure] = useState<unknown>(null);
  useEffect(() => {
    if (isBusy) setFailure(null);
  }, [isBusy]);

  const generate = async () => {
    if (!(await requireAi())) return;
    try {
      await withActiveJob({ sessionId, sessionTitle: title, labelKey }, () =>
        invoke(`${reading}:generate`, { sessionId }),
      );
      sessionsBus.emit(sessionId);
    } catch (error) {
      if (!reportError(error)) setFailure(error);
    }
  };
  return {
    isBusy,
    phase,
    error: failure ? messageOf(failure) : leftUndone,
    // A reading that failed after the recording took those behind it and the title along.
    run: () => void (leftUndone ? retryAfterStopArtifacts(sessionId) : generate()),
  };
}

export interface TranscriptWork extends Work {
  /** Makes the text anew from the sound. What was read from the old one stays. */
  restart: () => Promise<void>;
}

/** The work on the transcript. Everything that is read from it follows its first run. */
export function useTranscription({ id: sessionId, title, language }: Session): TranscriptWork {
  const labelKey = 'jobs.label.transcription';
  const isBusy = useIsBusy(sessionId, labelKey);
  return {
    isBusy,
    ...usePhase(sessionId, 'transcribe'),
    run: () => {
      afterStopKicked.delete(sessionId);
      const steps = { transcribe: true, summarize: true, extract: true };
      // A failure comes back through `pipelineBus`.
      runAfterStopOnce(sessionId, steps, languageCode(language)).catch(() => {});
    },
    restart: async () => {
      if (isBusy) return;
      try {
        await withActiveJob({ sessionId, sessionTitle: title, labelKey }, () =>
          invoke('transcription:run', { sessionId, restart: true }),
        );
      } finally {
        sessionsBus.emit(sessionId);
      }
    },
  };
}

function useIsBusy(sessionId: string, labelKey: string): boolean {
  const jobs = useActiveJobs();
  return jobs.some((job) => job.sessionId === sessionId && job.labelKey === labelKey);
}

/** Where the run after the recording is with this phase, and why it ended there, if it did. */
function usePhase(sessionId: string, id: string): { phase: Phase | null; error: string | null } {
  const run = usePipelineRun();
  const index = run.sessionId === sessionId ? run.phaseLabels.indexOf(phaseLabel(id)) : -1;
  if (index < 0) return { phase: null, error: null };
  if (run.status === 'done' || index < run.index) return { phase: 'done', error: null };
  if (run.status === 'running') {
    return { phase: index > run.index ? 'queued' : 'current', error: null };
  }
  if (index > run.index) return { phase: null, error: null };
  // That nothing was said, the page says by itself; a missing model has a dialog of its own.
  const code = codeOf(run.error);
  const isTold = code === 'no-speech' || code === 'no-llm';
  return { phase: 'failed', error: isTold ? null : run.error };
}
