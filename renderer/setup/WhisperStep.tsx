import { useTranslation } from 'react-i18next';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { Progress } from '../ui/messages';
import { Step } from './Step';
import styles from './setup.module.css';

const MIB = 1024 * 1024;

export function WhisperStep({
  sizeMB,
  alreadyInstalled,
  progress,
  error,
  onDownload,
  onSkip,
  onContinue,
}: {
  sizeMB: number;
  alreadyInstalled: boolean;
  /** In bytes. */
  progress: { done: number; total: number } | null;
  error: string | null;
  onDownload: () => void;
  onSkip: () => void;
  onContinue: () => void;
}) {
  const { t } = useTranslation();
  const skip = (
    <Button variant="ghost" onClick={onSkip}>
      {t('setup.skipForNow')}
    </Button>
  );
  return (
    <Step title={t('setup.whisper.title')} help={t('setup.whisper.help')}>
      {alreadyInstalled ? (
        <>
          <p className={styles.readyLine}>
            <Icon name="check" />
            {t('setup.whisper.ready')}
          </p>
          <div className={styles.actions}>
            <Button onClick={onContinue}>{t('common.continue')}</Button>
          </div>
        </>
      ) : progress ? (
        <>
          <DownloadProgress {...progress} />
          <div className={styles.actions}>{skip}</div>
        </>
      ) : (
        <>
          {error && <FailureLine of={error} />}
          <div className={styles.actions}>
            <Button onClick={onDownload}>{t('setup.whisper.download', { size: sizeMB })}</Button>
            {skip}
          </div>
        </>
      )}
    </Step>
  );
}

function DownloadProgress({ done, total }: { done: number; total: number }) {
  const { t } = useTranslation();
  const part = total > 0 ? Math.min(1, done / total) : 0;
  return (
    <div className={styles.download}>
      <p>{t('setup.downloadingModel')}</p>
      <Progress part={part} label={t('setup.downloadingModel')} />
      <p>
        <span>
          {(done / MIB).toFixed(1)} / {(total / MIB).toFixed(0)} MB
        </span>
        <span>{(part * 100).toFixed(0)}%</span>
      </p>
    </div>
  );
}
