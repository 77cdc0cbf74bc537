import { useTranslation } from 'react-i18next';
import { can } from '../../../shared/editions';
import { formatRoomBytes } from '../../data/format';
import { ToolRow } from '../../parts/ToolRow';
import { ErrorLine } from '../../ui/messages';
import styles from './MediaPackRow.module.css';
import { useMediaPack } from './useMediaPack';

/** The lecture's sound on the phone, as one of the tools in the page's margin. */
export function MediaPackRow({ sessionId }: { sessionId: string }) {
  return can('mediaUpload') ? <PackRow sessionId={sessionId} /> : null;
}

function PackRow({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  const pack = useMediaPack(sessionId);
  const { usage } = pack;
  return (
    <div className={styles.pack}>
      <PackButton {...pack} />
      {usage && usage.quotaBytes > 0 && (
        <p className={styles.usage}>
          {t('session.media.usage', {
            used: formatRoomBytes(usage.usedBytes),
            total: formatRoomBytes(usage.quotaBytes),
          })}
        </p>
      )}
      {pack.problem && <ErrorLine>{pack.problem}</ErrorLine>}
    </div>
  );
}

function PackButton({
  status,
  size = 0,
  usage,
  progress,
  isRemoving,
  problem,
  reason,
  upload,
  remove,
}: ReturnType<typeof useMediaPack>) {
  const { t } = useTranslation();
  switch (status) {
    case 'checking':
      return (
        <ToolRow icon="cloud-up" isBusy>
          {t('session.media.checking')}
        </ToolRow>
      );
    case 'synced':
      return (
        <ToolRow
          icon="cloud-check"
          iconClass={styles.synced}
          title={t('session.media.removeTooltip')}
          isBusy={isRemoving}
          onClick={() => void remove()}
        >
          {isRemoving
            ? t('session.media.removing')
            : t('session.media.onPhone', { size: formatRoomBytes(size) })}
        </ToolRow>
      );
    case 'unavailable':
      // Signed out, or without a line, there is only the reason.
      if (!usage?.signedIn) return problem ? null : <p className={styles.usage}>{reason}</p>;
      return (
        <ToolRow icon="cloud-up" title={t('session.media.errQuota')} isBusy>
          {t('session.media.storageFull')}
        </ToolRow>
      );
    default:
      return (
        <ToolRow
          icon="cloud-up"
          title={t('session.media.uploadTooltip')}
          isBusy={status === 'uploading'}
          onClick={() => void upload()}
        >
          {status === 'uploading'
            ? `${t('session.media.uploading')} ${progress}`
            : t('session.media.uploadAudio')}
        </ToolRow>
      );
  }
}
