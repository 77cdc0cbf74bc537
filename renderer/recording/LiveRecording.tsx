import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { messageOf } from '../../shared/messageOf';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import { useRecording } from './context';
import './recording.css';

/** The running recording: its time, and the buttons that pause and stop it. */
export function LiveRecording() {
  const { t } = useTranslation();
  const recording = useRecording();
  const { paused, pausing, stopping, elapsedSec } = recording;
  const [error, setError] = useState<string | null>(null);
  const attempt = (operation: () => Promise<void>) => () => {
    setError(null);
    operation().catch((failure) => setError(messageOf(failure)));
  };
  const problem = error ?? recording.micError ?? recording.startError;

  return (
    <section className="live-recording" aria-label={t('recording.title')}>
      <p className={cn('live-elapsed', paused && 'live-elapsed-paused')}>
        <span className="sentence">
          {paused ? t('recording.paused') : formatElapsed(elapsedSec)}
        </span>
      </p>
      <div className="live-buttons">
        <Button
          variant="secondary"
          disabled={pausing || stopping}
          onClick={attempt(paused ? recording.resume : recording.pause)}
        >
          <Icon name={paused ? 'play' : 'pause'} />
          <span className="sentence">
            {pausing
              ? t(paused ? 'recording.resuming' : 'recording.pausing')
              : t(paused ? 'common.resume' : 'common.pause')}
          </span>
        </Button>
        <Button variant="danger" disabled={stopping} onClick={attempt(recording.stop)}>
          <Icon name="stop" className="icon-solid" />
          <span className="sentence">{t(stopping ? 'recording.stopping' : 'common.stop')}</span>
        </Button>
      </div>
      {problem && <FailureLine of={problem} />}
    </section>
  );
}

/** Minutes count on after an hour: 62:05. */
export function formatElapsed(seconds: number): string {
  const minutes = Math.floor(seconds / 60);
  return `${minutes}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`;
}
