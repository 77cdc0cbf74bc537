import { useTranslation } from 'react-i18next';
import { formatElapsed } from '../data/format';
import { FailureLine } from '../parts/FailureLine';
import { useRecording } from '../recording/context';
import { LiveButtons } from '../recording/LiveButtons';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import styles from './RecordingBar.module.css';

const ENDS_SOON_SEC = 60;

/** Stands on the page of the session that is being recorded. */
export function RecordingBar() {
  const { t } = useTranslation();
  const recording = useRecording();
  const { paused, elapsedSec, autoStopSec } = recording;
  const leftSec = Math.max(0, autoStopSec - elapsedSec);
  const problem = recording.micError ?? recording.startError;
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
      <LiveButtons size="sm" className={styles.buttons} />
      {problem && <FailureLine of={problem} />}
    </section>
  );
}
