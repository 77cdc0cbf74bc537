import type { TextKey } from '../../shared/translations';
import { createStore, useStore } from './createStore';
import { newRunId } from './runId';

export interface ActiveJobMeta {
  sessionId: string;
  sessionTitle: string | null;
  /** Such as "jobs.label.transcription". */
  labelKey: TextKey;
  /** The reading that is written; without one the session's own. */
  extractionId?: string;
}

export interface ActiveJob extends ActiveJobMeta {
  id: string;
  startedAt: number;
}

const jobs = createStore<ActiveJob[]>([]);

export function useActiveJobs(): ActiveJob[] {
  return useStore(jobs);
}

/** The transcription and AI jobs that this window is waiting for, oldest first. */
export const activeJobsBus = {
  list: jobs.get,

  start(meta: ActiveJobMeta): string {
    const id = newRunId();
    jobs.set([...jobs.get(), { ...meta, id, startedAt: Date.now() }]);
    return id;
  },

  end(id: string): void {
    const remaining = jobs.get().filter((job) => job.id !== id);
    if (remaining.length < jobs.get().length) jobs.set(remaining);
  },

  subscribe(listener: (jobs: ActiveJob[]) => void): () => void {
    listener(jobs.get());
    return jobs.subscribe(listener);
  },
};

/** Whether such a job runs, whoever asked for it. */
export function isJobRunning(
  running: readonly ActiveJobMeta[],
  { sessionId, labelKey, extractionId = 'primary' }: Omit<ActiveJobMeta, 'sessionTitle'>,
): boolean {
  return running.some(
    (job) =>
      job.sessionId === sessionId &&
      job.labelKey === labelKey &&
      (job.extractionId ?? 'primary') === extractionId,
  );
}

/** Lists the job for as long as the operation runs. */
export async function withActiveJob<T>(
  meta: ActiveJobMeta,
  operation: () => Promise<T>,
): Promise<T> {
  const id = activeJobsBus.start(meta);
  try {
    return await operation();
  } finally {
    activeJobsBus.end(id);
  }
}
