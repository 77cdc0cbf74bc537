import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { formatDate, formatSec } from '../data/format';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import styles from './PipelinePhases.module.css';
import type { PipelineProps, SessionPageState } from './page';
import type { Phase, PhaseRun } from './pipelineRun';
import { Choice, StopButton, TranscribeChoices } from './TranscribeControls';
import { TranscribeErrorBlock } from './TranscribeErrorBlock';
import { LiveText } from './TranscriptionBar';
import { usePhases } from './usePhases';

/** The steps from the sound to the finished notes, to be run again from any one to any later one. */
export function PipelinePhases({
  session,
  art,
  actions,
  artifactTypeIds,
  hasBothTracks,
}: PipelineProps) {
  const { t } = useTranslation();
  const { phases, run, isBusy, start } = usePhases(session, art, actions, artifactTypeIds);
  const [firstKey, setFirstKey] = useState('transcribe');
  const [lastKey, setLastKey] = useState<string | null>(null);

  const hasTranscript = Boolean(art.transcript?.utterances.length);
  const first = Math.max(0, indexOf(phases, firstKey));
  const chosenLast = indexOf(phases, lastKey);
  const last = Math.max(first, chosenLast < 0 ? phases.length - 1 : chosenLast);

  return (
    <section className={styles.strip} aria-label={t('pipeline.heading')}>
      <h2>
        <span className="sentence">{t('pipeline.heading')}</span>
      </h2>
      <div className={styles.controls}>
        <Choice
          title={t('pipeline.range.from')}
          value={phases[first]?.key ?? ''}
          options={phases.map(({ key, label }) => [key, label])}
          disabled={isBusy}
          onChange={setFirstKey}
        />
        <span aria-hidden>→</span>
        <Choice
          title={t('pipeline.range.to')}
          value={phases[last]?.key ?? ''}
          options={phases.map(({ key, label }, index) => [key, label, index < first])}
          disabled={isBusy}
          onChange={setLastKey}
        />
        {first === 0 && (
          <TranscribeChoices art={art} hasBothTracks={hasBothTracks} disabled={isBusy} />
        )}
        <Button
          size="sm"
          title={t('pipeline.range.runTooltip')}
          disabled={isBusy || (first > 0 && !hasTranscript)}
          onClick={() => start(first, last, hasTranscript)}
        >
          <Icon
            name={isBusy ? 'refresh' : 'play'}
            className={isBusy ? 'icon-spin' : 'icon-solid'}
          />
          {t('pipeline.range.run')}
        </Button>
        {art.transcribing && <StopButton sessionId={session.id} />}
      </div>

      <ol className={styles.phases}>
        {phases.map(({ key, label }, index) => {
          const state = stateOf(run, key);
          return (
            <li key={key}>
              <button
                type="button"
                data-state={state}
                aria-disabled={isBusy || undefined}
                disabled={index > 0 && !hasTranscript}
                title={t('pipeline.redoFrom', { phase: label })}
                onClick={() => {
                  if (isBusy) return;
                  setFirstKey(key);
                  start(index, last, hasTranscript);
                }}
              >
                {state === 'running' && <Icon name="refresh" className="icon-spin" />}
                {state === 'done' && <Icon name="check" />}
                {state === 'running' ? t('pipeline.phaseRunning', { phase: label }) : label}
              </button>
            </li>
          );
        })}
      </ol>

      <Progress run={run} art={art} />
      {!isBusy && <TranscribeErrorBlock art={art} onRetry={() => start(0, last, hasTranscript)} />}
      {art.transcribing && art.liveText && <LiveText text={art.liveText} />}
    </section>
  );
}

/** Which phase of the run it is, or when the last one ended. */
function Progress({ run, art }: { run: PhaseRun | null; art: SessionPageState }) {
  const { t } = useTranslation();
  if (!run) return null;
  const { phases, running, endedAt, log } = run;
  if (running) {
    const index = indexOf(phases, running);
    const { progress } = art;
    return (
      <p className={styles.status} role="status">
        <span className="sentence">
          {running === 'transcribe' && progress
            ? t('session.transcribe.inProgress', {
                done: formatSec(progress.doneSec),
                total: formatSec(progress.totalSec),
              })
            : t('pipeline.phaseRunning', { phase: phases[index]?.label })}
        </span>{' '}
        {phases.length > 1 && `${index + 1}/${phases.length}`}
      </p>
    );
  }
  if (endedAt === null) return null;
  const seconds = (ms: number) => (ms / 1000).toFixed(1);
  const total = log.reduce((sum, { ms }) => sum + ms, 0);
  const timing = [
    t('pipeline.runTimingTitle'),
    ...log.map(({ label, ms }) => `  ${label}: ${seconds(ms)}s`),
    t('pipeline.runTimingTotal', { secs: seconds(total) }),
  ];
  return (
    <p className={styles.status} title={timing.join('\n')}>
      {t('pipeline.updated', {
        time: formatDate(endedAt, { hour: '2-digit', minute: '2-digit' }),
      })}
    </p>
  );
}

function stateOf(run: PhaseRun | null, key: string): 'idle' | 'running' | 'queued' | 'done' {
  if (run?.running === key) return 'running';
  if (run?.done.includes(key)) return 'done';
  return run?.running && indexOf(run.phases, key) >= 0 ? 'queued' : 'idle';
}

function indexOf(phases: Phase[], key: string | null): number {
  return phases.findIndex((phase) => phase.key === key);
}
