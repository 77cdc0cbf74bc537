import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { codeOf } from '../../shared/failures';
import type { Space } from '../../shared/session';
import type { TextKey } from '../../shared/translations';
import { isWorthRetrying } from '../data/failures';
import { useNavigate } from '../data/navigation';
import { type PipelineState, pipelineBus } from '../data/pipelineBus';
import { useLatest } from '../data/useLatest';
import { useAiStatus } from '../parts/AiStatus';
import { FailureLine } from '../parts/FailureLine';
import { retryAfterStopArtifacts } from '../recording/afterStop';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../ui/Dialog';
import { Icon } from '../ui/Icon';
import { Progress } from '../ui/messages';
import styles from './PipelineProgressDialog.module.css';

const TITLE_KEY: Record<Space, TextKey> = {
  business: 'pipeline.progress.titleBusiness',
  study: 'pipeline.progress.titleStudy',
  legal: 'pipeline.progress.titleLegal',
};
const DONE_TITLE_KEY: Record<Space, TextKey> = {
  business: 'pipeline.progress.doneTitleBusiness',
  study: 'pipeline.progress.doneTitleStudy',
  legal: 'pipeline.progress.doneTitleLegal',
};
const DONE_BODY_KEY: Record<Space, TextKey> = {
  business: 'pipeline.progress.doneBodyBusiness',
  study: 'pipeline.progress.doneBodyStudy',
  legal: 'pipeline.progress.doneBodyLegal',
};

/** A step that has only begun counts for about a third. */
const BEGUN = 0.35;

/** Follows what happens to a recording after it was stopped, step by step. */
export function PipelineProgressDialog() {
  const { t } = useTranslation();
  const { openSession } = useNavigate();
  const [run, setRun] = useState(pipelineBus.get);
  const [idle, setIdle] = useState(true);
  const [dismissedRunId, setDismissedRunId] = useState<string | null>(null);
  const [retrying, setRetrying] = useState(false);
  useEffect(
    () =>
      pipelineBus.subscribe((next) => {
        setIdle(next.status === 'idle');
        // The last run stays in the dialog while it closes.
        if (next.status !== 'idle') setRun(next);
      }),
    [],
  );

  const { sessionId, status, error, total, index, isQuiet } = run;

  // A model that was never set up has a dialog of its own, which leads to the settings.
  const reportError = useLatest(useAiStatus().reportError);
  useEffect(() => {
    if (status !== 'error' || isQuiet) return;
    if (reportError.current(error)) setDismissedRunId(run.runId);
  }, [run.runId, isQuiet, status, error, reportError]);

  const open = !idle && !isQuiet && run.runId !== dismissedRunId;
  // Each state has its own buttons: the keyboard goes on from the first of them.
  const footer = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each state
  useEffect(() => {
    if (open) footer.current?.querySelector('button')?.focus();
  }, [open, status]);

  if (!sessionId || !run.runId) return null;

  const putAway = () => setDismissedRunId(run.runId);
  const space = run.space ?? 'business';
  const done = status === 'done';
  const failed = status === 'error';
  const nothingSaid = failed && codeOf(error) === 'no-speech';

  const retry = async () => {
    setRetrying(true);
    try {
      await retryAfterStopArtifacts(sessionId);
    } catch (failure) {
      console.warn('[pipeline-progress] retry failed:', failure);
    } finally {
      setRetrying(false);
    }
  };

  return (
    <Dialog open={open} onOpenChange={(next) => !next && putAway()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>
            {t(titleKey(status, nothingSaid, space))}
            {done && <Icon name="sparkles" className={styles.doneMark} />}
          </DialogTitle>
          <DialogDescription className={styles.session}>
            {run.sessionTitle?.trim() || t('jobs.sessionFallback', { id: sessionId.slice(0, 6) })}
          </DialogDescription>
        </DialogHeader>

        {!failed && <RunProgress run={run} />}
        <StepList run={run} count={nothingSaid ? Math.min(index + 1, total) : total} />

        {failed && <FailureLine of={error} onSolved={retry} />}
        {done && <p className={styles.outcome}>{t(DONE_BODY_KEY[space])}</p>}

        <DialogFooter ref={footer}>
          {status === 'running' && (
            <Button variant="ghost" onClick={putAway}>
              {t('pipeline.progress.dismiss')}
            </Button>
          )}
          {failed && isWorthRetrying(error) && (
            <Button disabled={retrying} onClick={retry}>
              {t(retrying ? 'pipeline.progress.retrying' : 'pipeline.progress.retry')}
            </Button>
          )}
          {(done || failed) && (
            <Button
              variant={done ? 'default' : 'outline'}
              onClick={() => {
                putAway();
                openSession(sessionId);
              }}
            >
              {t('pipeline.progress.openSession')}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

function titleKey(status: PipelineState['status'], nothingSaid: boolean, space: Space): TextKey {
  if (nothingSaid) return 'pipeline.progress.emptyTitle';
  if (status === 'error') return 'pipeline.progress.errorTitle';
  return (status === 'done' ? DONE_TITLE_KEY : TITLE_KEY)[space];
}

function RunProgress({ run: { status, index, total } }: { run: PipelineState }) {
  const { t } = useTranslation();
  const done = status === 'done';
  const stepsDone = done ? total : Math.min(index + BEGUN, total);
  const part = total === 0 ? 0 : stepsDone / total;
  const line = done
    ? t('pipeline.progress.allDone')
    : t('pipeline.progress.stepOf', { current: Math.min(index + 1, total), total });
  return (
    <div className={cn(styles.progress, done && styles.done)}>
      <p>
        {line}
        <span>{Math.round(part * 100)}%</span>
      </p>
      <Progress part={part} label={line} />
    </div>
  );
}

function StepList({ run, count }: { run: PipelineState; count: number }) {
  const steps = Array.from({ length: count }, (_, step) => ({
    step,
    label: run.phaseLabels[step] ?? (run.label || '…'),
    state: stateOfStep(run, step),
  }));
  return (
    <ol className={styles.steps}>
      {steps.map(({ step, label, state }) => (
        <li key={step} data-state={state} aria-current={state === 'active' ? 'step' : undefined}>
          <StepMark state={state} number={step + 1} />
          <span className="sentence">{label}</span>
        </li>
      ))}
    </ol>
  );
}

type StepState = 'done' | 'active' | 'failed' | 'waiting';

function stateOfStep({ status, index }: PipelineState, step: number): StepState {
  if (status === 'done' || step < index) return 'done';
  if (step > index) return 'waiting';
  return status === 'error' ? 'failed' : 'active';
}

function StepMark({ state, number }: { state: StepState; number: number }) {
  if (state === 'done') return <Icon name="check" />;
  if (state === 'failed') return <Icon name="x" />;
  if (state === 'active') return <Icon name="refresh" className="icon-spin" />;
  return <span>{number}</span>;
}
