import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { type ActiveJob, activeJobsBus } from '../data/activeJobsBus';
import { subscribe } from '../data/bridge';
import { estimateKey, type JobEstimate, remainingCaption } from '../data/jobEstimates';
import { useNavigate } from '../data/navigation';
import styles from './notices.module.css';

/** The jobs that run in the background, one pill for each session. */
export function ActiveJobsToast() {
  const { t } = useTranslation();
  const { openSession } = useNavigate();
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
    <div className={styles.jobs} role="status">
      {sessionIds.map((sessionId) => {
        const own = jobs.filter((job) => job.sessionId === sessionId);
        const caption = remainingCaption(own, estimates.current, now, t);
        return (
          <button
            type="button"
            className={styles.pill}
            key={sessionId}
            title={t('jobs.openSession')}
            onClick={() => openSession(sessionId)}
          >
            <span className={styles.dot} />
            <span className={styles.jobTitle}>
              {own.find((job) => job.sessionTitle)?.sessionTitle ??
                t('jobs.sessionFallback', { id: sessionId.slice(0, 6) })}
            </span>
            <span className={styles.jobLabels}>
              · {own.map((job) => t(job.labelKey)).join(' · ')}
            </span>
            {caption && <span className={styles.jobCaption}>{caption}</span>}
          </button>
        );
      })}
    </div>
  );
}
