import { useTranslation } from 'react-i18next';
import { formatMegabytes, withoutSign } from '../../data/format';
import { FailureLine } from '../../parts/FailureLine';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import { useRecording } from '../context';
import { useImport } from '../importing';
import { LiveButtons } from '../LiveButtons';
import styles from './RecordingControls.module.css';

/** Pauses and stops what runs; before that, it brings in what was recorded elsewhere. */
export function RecordingControls({ onImport }: { onImport: () => void }) {
  const { t } = useTranslation();
  const { recording, starting } = useRecording();
  const { importing } = useImport();
  if (recording) return <LiveButtons className={styles.live} />;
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
            {t('recording.micAudio')} · {formatMegabytes(bytesWritten, 1)}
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
