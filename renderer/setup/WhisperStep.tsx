import { useTranslation } from 'react-i18next';
import type { Download } from '../data/modelDownloads';
import { DownloadFailure, DownloadProgress } from '../parts/ModelDownload';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { Step } from './Step';
import styles from './setup.module.css';

export function WhisperStep({
  sizeMB,
  download,
  onDownload,
  onSkip,
  onContinue,
}: {
  sizeMB: number;
  /** Done when the model is there, however it came. */
  download: Download;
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
      {download.state === 'done' ? (
        <>
          <p className={styles.readyLine}>
            <Icon name="check" />
            {t('setup.whisper.ready')}
          </p>
          <div className={styles.actions}>
            <Button onClick={onContinue}>{t('common.continue')}</Button>
          </div>
        </>
      ) : download.state === 'running' ? (
        <>
          <DownloadProgress {...download} />
          <div className={styles.actions}>{skip}</div>
        </>
      ) : (
        <>
          {download.state === 'failed' && <DownloadFailure of={download.error} />}
          <div className={styles.actions}>
            <Button onClick={onDownload}>{t('setup.whisper.download', { size: sizeMB })}</Button>
            {skip}
          </div>
        </>
      )}
    </Step>
  );
}
