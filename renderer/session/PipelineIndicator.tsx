import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { codeOf } from '../../shared/failures';
import { usePipelineRun } from '../data/pipelineBus';
import { FailureLine } from '../parts/FailureLine';
import { retryAfterStopArtifacts } from '../recording/afterStop';
import { Button } from '../ui/Button';
import styles from './header.module.css';

/** Follows the run that reads this session, as long as it is the one the window shows. */
export function PipelineIndicator({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  const run = usePipelineRun();
  const [isRetrying, setIsRetrying] = useState(false);
  const { status, total, index, label, error } = run;
  if (run.sessionId !== sessionId || status === 'idle') return null;

  const retry = () => {
    setIsRetrying(true);
    retryAfterStopArtifacts(sessionId)
      .catch((failure) => console.warn('[pipeline-indicator] retry failed:', failure))
      .finally(() => setIsRetrying(false));
  };
  const stateOf = (step: number) => {
    if (status === 'done' || step < index) return 'done';
    return step === index ? 'active' : 'pending';
  };
  return (
    <div className={styles.pipeline} role="status">
      {status === 'error' ? (
        <FailureLine of={error} />
      ) : (
        <p>
          <span className="sentence">
            {status === 'done'
              ? t('session.pipeline.complete')
              : t('session.pipeline.running', { label })}
          </span>
          {status === 'running' && total > 0 && (
            <small>
              {Math.min(index + 1, total)}/{total}
            </small>
          )}
        </p>
      )}
      {/* Where nothing was said, nothing can be made of it. */}
      {status === 'error' && codeOf(error) !== 'no-speech' && (
        <Button variant="neutral" size="sm" disabled={isRetrying} onClick={retry}>
          {t(isRetrying ? 'pipeline.progress.retrying' : 'pipeline.progress.retry')}
        </Button>
      )}
      {total > 0 && status !== 'error' && (
        <div className={styles.steps}>
          {run.phaseLabels.map((phase, step) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a phase is its place in the run
            <i key={step} data-state={stateOf(step)} title={phase ?? undefined} />
          ))}
        </div>
      )}
    </div>
  );
}
