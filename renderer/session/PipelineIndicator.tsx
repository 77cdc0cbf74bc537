import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { codeOf } from '../../shared/failures';
import { isWorthRetrying } from '../data/failures';
import { usePipelineRun } from '../data/pipelineBus';
import { FailureLine } from '../parts/FailureLine';
import { retryAfterStopArtifacts } from '../recording/afterStop';
import { Button } from '../ui/Button';
import styles from './header.module.css';

/** How far the run is that reads this session, as long as it is the one the window shows. */
export function PipelineIndicator({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  const run = usePipelineRun();
  const { status, total, index, label } = run;
  const isDone = status === 'done';
  if (run.sessionId !== sessionId || (status !== 'running' && !isDone)) return null;
  return (
    <p className={styles.pipeline} role="status">
      <span className="sentence">
        {isDone ? t('session.pipeline.complete') : t('session.pipeline.running', { label })}
      </span>
      {!isDone && total > 0 && (
        <small>
          {Math.min(index + 1, total)}/{total}
        </small>
      )}
      <span className={styles.steps}>
        {run.phaseLabels.map((phase, step) => (
          <i
            // biome-ignore lint/suspicious/noArrayIndexKey: a phase is its place in the run
            key={step}
            data-state={isDone || step < index ? 'done' : step === index ? 'active' : 'pending'}
            title={phase ?? undefined}
          />
        ))}
      </span>
    </p>
  );
}

/** Why that run came to nothing, and the way to try it again. */
export function PipelineFailure({
  sessionId,
  toldBelow,
}: {
  sessionId: string;
  /** The failure that stands in the place of the transcript. */
  toldBelow: string | null;
}) {
  const { t } = useTranslation();
  const { error, status, ...run } = usePipelineRun();
  const [isRetrying, setIsRetrying] = useState(false);
  if (run.sessionId !== sessionId || status !== 'error' || error === toldBelow) return null;
  // The page says by itself that nothing was said, and offers the speech model.
  const code = codeOf(error);
  if (code === 'no-speech' || code === 'speech-model-missing') return null;
  const retry = () => {
    setIsRetrying(true);
    retryAfterStopArtifacts(sessionId)
      .catch((failure) => console.warn('[pipeline-indicator] retry failed:', failure))
      .finally(() => setIsRetrying(false));
  };
  return (
    <div className={styles.failure}>
      <FailureLine of={error} onSolved={retry} />
      {isWorthRetrying(error) && (
        <Button variant="neutral" size="sm" disabled={isRetrying} onClick={retry}>
          {t(isRetrying ? 'pipeline.progress.retrying' : 'pipeline.progress.retry')}
        </Button>
      )}
    </div>
  );
}
