import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { messageOf } from '../../../shared/messageOf';
import { withoutSign } from '../../data/format';
import { FailureLine } from '../../parts/FailureLine';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import { useRecording } from '../context';
import { useImport } from '../importing';
import styles from './RecordingControls.module.css';

/** Pauses and stops what runs; before that, it brings in what was recorded elsewhere. */
export function RecordingControls({ onImport }: { onImport: () => void }) {
  const { t } = useTranslation();
  const { recording, starting } = useRecording();
  const { importing } = useImport();
  if (recording) return <LiveControls />;
  return (
    <div className={styles.controls}>
      <Button
        variant="neutral"
        size="sm"
        disabled={importing || starting}
        title={t('recording.importHint')}
        onClick={onImport}
      >
        <Icon name="upload" />
        <span className="sentence">
          {importing ? t('recording.importing') : withoutSign(t('recording.importRecording'))}
        </span>
      </Button>
    </div>
  );
}

function LiveControls() {
  const { t } = useTranslation();
  const { paused, pausing, stopping, pause, resume, stop } = useRecording();
  const [failure, setFailure] = useState<string | null>(null);
  const attempt = (operation: () => Promise<void>) => () => {
    setFailure(null);
    operation().catch((error) => setFailure(messageOf(error)));
  };
  const pauseLabel = pausing
    ? t(paused ? 'recording.resuming' : 'recording.pausing')
    : withoutSign(t(paused ? 'recording.resume' : 'recording.pauseBtn'));
  return (
    <>
      <div className={styles.live}>
        <Button
          variant="secondary"
          disabled={pausing || stopping}
          onClick={attempt(paused ? resume : pause)}
        >
          <Icon name={paused ? 'play' : 'pause'} />
          <span className="sentence">{pauseLabel}</span>
        </Button>
        <Button variant="danger" disabled={stopping} onClick={attempt(stop)}>
          <Icon name="stop" className="icon-solid" />
          <span className="sentence">
            {stopping ? t('recording.stopping') : withoutSign(t('recording.stopBtn'))}
          </span>
        </Button>
      </div>
      {failure && <FailureLine of={failure} />}
    </>
  );
}

/** What is known of the recording, or of the last one, for whoever wants to look behind it. */
export function RecordingStatusFooter() {
  const { t } = useTranslation();
  const { sessionInfo, chunkCount, bytesWritten, stoppedPath, micError, startError } =
    useRecording();
  const problem = micError ?? startError;
  return (
    <div className={styles.status}>
      {(sessionInfo || chunkCount > 0 || stoppedPath) && (
        <div className={styles.facts}>
          {sessionInfo && (
            <p>
              {t('recording.sessionLabel')} · {sessionInfo.id}
              {sessionInfo.systemAudio && <b> {t('recording.plusSystemAudio')}</b>}
              {sessionInfo.screenshots && <b> {t('recording.plusScreenshots')}</b>}
            </p>
          )}
          <p title={t('recording.micChunksTitle', { count: chunkCount })}>
            {t('recording.micAudio')} · {formatMegabytes(bytesWritten)}
          </p>
          {stoppedPath && (
            <p title={stoppedPath}>
              {t('recording.savedLabel')} · {stoppedPath}
            </p>
          )}
        </div>
      )}
      {problem && <FailureLine of={problem} />}
    </div>
  );
}

function formatMegabytes(bytes: number): string {
  return `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}
