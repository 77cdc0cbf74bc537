import { newRunId } from './runId';

export interface ActiveJobMeta {
  sessionId: string;
  sessionTitle: string | null;
  /** Such as "jobs.label.transcription". */
  labelKey: string;
}

export interface ActiveJob extends ActiveJobMeta {
  id: string;
  startedAt: number;
}

const listeners = new Set<(jobs: ActiveJob[]) => void>();
let jobs: ActiveJob[] = [];

/** The transcription and AI jobs that this window is waiting for, oldest first. */
export const activeJobsBus = {
  list: (): ActiveJob[] => jobs,

  start(meta: ActiveJobMeta): string {
    const id = newRunId();
    replace([...jobs, { ...meta, id, startedAt: Date.now() }]);
    return id;
  },

  end(id: string): void {
    const remaining = jobs.filter((job) => job.id !== id);
    if (remaining.length < jobs.length) replace(remaining);
  },

  subscribe(listener: (jobs: ActiveJob[]) => void): () => void {
    listeners.add(listener);
    listener(jobs);
    return () => {
      listeners.delete(listener);
    };
  },
};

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

function replace(next: ActiveJob[]): void {
  jobs = next;
  for (const listener of listeners) listener(jobs);
}
