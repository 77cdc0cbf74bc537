import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { messageOf } from '../../shared/messageOf';
import { formatElapsed, withoutSign } from '../data/format';
import { FailureLine } from '../parts/FailureLine';
import { useRecording } from '../recording/context';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import styles from './RecordingBar.module.css';

const ENDS_SOON_SEC = 60;

/** Stands on the page of the session that is being recorded. */
export function RecordingBar() {
  const { t } = useTranslation();
  const recording = useRecording();
  const { paused, pausing, stopping, elapsedSec, autoStopSec } = recording;
  const [error, setError] = useState<string | null>(null);
  const attempt = (operation: () => Promise<void>) => () => {
    setError(null);
    operation().catch((failure) => setError(messageOf(failure)));
  };
  const leftSec = Math.max(0, autoStopSec - elapsedSec);
  const pauseLabel = pausing
    ? t(paused ? 'session.recordingBar.resuming' : 'session.recordingBar.pausing')
    : withoutSign(t(paused ? 'session.recordingBar.resume' : 'session.recordingBar.pause'));
  const problem = error ?? recording.micError ?? recording.startError;
  return (
    <section className={styles.bar} aria-label={t('recording.title')}>
      <p className={cn('status', !paused && 'status-recording', styles.elapsed)}>
        <span className="sentence">
          {paused ? t('recording.paused') : formatElapsed(elapsedSec)}
        </span>
      </p>
      {autoStopSec > 0 && (
        <p className={cn(styles.autoStop, leftSec <= ENDS_SOON_SEC && styles.soon)}>
          <Icon name="timer" />
          <span className="sentence">
            {t('recording.autoStopIn', { time: formatElapsed(leftSec) })}
          </span>
        </p>
      )}
      <div className={styles.buttons}>
        <Button
          variant="secondary"
          size="sm"
          disabled={pausing || stopping}
          onClick={attempt(paused ? recording.resume : recording.pause)}
        >
          <Icon name={paused ? 'play' : 'pause'} />
          <span className="sentence">{pauseLabel}</span>
        </Button>
        <Button variant="danger" size="sm" disabled={stopping} onClick={attempt(recording.stop)}>
          <Icon name="stop" className="icon-solid" />
          <span className="sentence">
            {stopping
              ? t('session.recordingBar.stopping')
              : withoutSign(t('session.recordingBar.stop'))}
          </span>
        </Button>
      </div>
      {problem && <FailureLine of={problem} />}
    </section>
  );
}
