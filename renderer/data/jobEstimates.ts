import type { TFunction } from 'i18next';
import type { ActiveJob } from './activeJobsBus';

/** How long a job is expected to take, as the main process said when it began. */
export interface JobEstimate {
  estimateMs: number;
  /** It rests on enough earlier jobs to be shown as a number. */
  confident: boolean;
  startedAt: number;
}

const ESTIMATED_LABELS: Record<string, string> = {
  'jobs.label.summary': 'summary',
  'jobs.label.tasks': 'tasks',
  'jobs.label.decisions': 'decisions',
};

const ALMOST_DONE_MS = 3000;

export function formatRoughEta(ms: number, t: TFunction): string {
  return t('jobs.eta.aboutLabel', { label: roughDuration(ms / 1000, t) });
}

function roughDuration(seconds: number, t: TFunction): string {
  if (seconds < 12) return t('jobs.eta.fewSeconds');
  if (seconds < 60) {
    return `${Math.max(10, Math.round(seconds / 10) * 10)} ${t('jobs.eta.secShort')}`;
  }
  const minutes = seconds / 60;
  const low = Math.floor(minutes);
  const high = Math.ceil(minutes);
  const span = minutes < 1.5 ? '1' : low === high ? `${low}` : `${low}–${high}`;
  return `${span} ${t('jobs.eta.minShort')}`;
}

/** The key of the estimate that belongs to a job; null for jobs that never get one. */
export function estimateKey(job: Pick<ActiveJob, 'sessionId' | 'labelKey'>): string | null {
  const kind = ESTIMATED_LABELS[job.labelKey];
  return kind ? `${job.sessionId}:${kind}` : null;
}

/** The time left for one session's jobs. It counts the guesses too, once one estimate is sound. */
export function remainingCaption(
  jobs: ActiveJob[],
  estimates: ReadonlyMap<string, JobEstimate>,
  now: number,
  t: TFunction,
): string | null {
  const known = jobs
    .map((job) => estimates.get(estimateKey(job) ?? ''))
    .filter((estimate) => estimate !== undefined);
  if (!known.some((estimate) => estimate.confident)) return null;
  const leftMs = known.reduce(
    (sum, { estimateMs, startedAt }) => sum + Math.max(0, estimateMs - (now - startedAt)),
    0,
  );
  return leftMs < ALMOST_DONE_MS ? t('jobs.eta.almostDone') : formatRoughEta(leftMs, t);
}
