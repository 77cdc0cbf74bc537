import { useTranslation } from 'react-i18next';
import { Icon } from '../../ui/Icon';
import { CameraPreview } from '../CameraPreview';
import styles from './SelfViewOverlay.module.css';

/** What the recorded camera sees, in the window's corner. */
export function SelfViewOverlay({
  cameraDeviceId,
  paused,
  onHide,
}: {
  cameraDeviceId: string | null;
  paused: boolean;
  onHide: () => void;
}) {
  const { t } = useTranslation();
  return (
    <div className={styles.view}>
      <CameraPreview deviceId={cameraDeviceId ?? undefined} paused={paused} />
      <button
        type="button"
        title={t('common.close')}
        aria-label={t('common.close')}
        onClick={onHide}
      >
        <Icon name="x" />
      </button>
    </div>
  );
}
