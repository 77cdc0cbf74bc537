import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { type ActiveJob, activeJobsBus } from '../data/activeJobsBus';
import { subscribe } from '../data/bridge';
import { estimateKey, type JobEstimate, remainingCaption } from './jobEstimates';
import './notices.css';

/** The jobs that run in the background, one pill for each session. */
export function ActiveJobsToast({ onOpenSession }: { onOpenSession: (sessionId: string) => void }) {
  const { t } = useTranslation();
  const [jobs, setJobs] = useState<ActiveJob[]>(activeJobsBus.list);
  const estimates = useRef(new Map<string, JobEstimate>());
  const [now, setNow] = useState(Date.now);

  useEffect(
    () =>
      activeJobsBus.subscribe((next) => {
        const running = new Set(next.map(estimateKey));
        for (const key of estimates.current.keys()) {
          if (!running.has(key)) estimates.current.delete(key);
        }
        setJobs(next);
        setNow(Date.now());
      }),
    [],
  );

  useEffect(
    () =>
      subscribe('ai:jobEstimate', ({ kind, sessionId, estimateMs, confident }) => {
        const startedAt = Date.now();
        estimates.current.set(`${sessionId}:${kind}`, { estimateMs, confident, startedAt });
        setNow(startedAt);
      }),
    [],
  );

  const busy = jobs.length > 0;
  useEffect(() => {
    if (!busy) return;
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, [busy]);

  const sessionIds = [...new Set(jobs.map((job) => job.sessionId))];
  return (
    <div className="job-pills" role="status">
      {sessionIds.map((sessionId) => {
        const own = jobs.filter((job) => job.sessionId === sessionId);
        const caption = remainingCaption(own, estimates.current, now, t);
        return (
          <button
            type="button"
            className="notice-pill"
            key={sessionId}
            title={t('jobs.openSession')}
            onClick={() => onOpenSession(sessionId)}
          >
            <span className="pulse-dot" />
            <span className="job-title">
              {own.find((job) => job.sessionTitle)?.sessionTitle ??
                t('jobs.sessionFallback', { id: sessionId.slice(0, 6) })}
            </span>
            <span className="job-labels">· {own.map((job) => t(job.labelKey)).join(' · ')}</span>
            {caption && <span className="job-caption">{caption}</span>}
          </button>
        );
      })}
    </div>
  );
}
