import { useTranslation } from 'react-i18next';
import { Button } from '../../ui/Button';
import { Dialog, DialogContent, DialogFooter, DialogTitle } from '../../ui/Dialog';
import { Icon } from '../../ui/Icon';
import styles from './CameraPickerModal.module.css';

/** The caller closes it, also after a choice. */
export function CameraPickerModal({
  cameras,
  selectedId,
  onPick,
  onClose,
}: {
  cameras: { deviceId: string; label: string }[];
  selectedId: string | null;
  onPick: (deviceId: string) => void;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className={styles.picker} showCloseButton={false} aria-describedby={undefined}>
        <DialogTitle>{t('recording.cameraPickerTitle')}</DialogTitle>
        <div className={styles.cameras}>
          {cameras.map(({ deviceId, label }) => (
            <button
              key={deviceId}
              type="button"
              title={label}
              aria-pressed={deviceId === selectedId}
              onClick={() => onPick(deviceId)}
            >
              <Icon name="camera" />
              <span>{label}</span>
              {deviceId === selectedId && <Icon name="check" />}
            </button>
          ))}
        </div>
        <DialogFooter>
          <Button variant="ghost" onClick={onClose}>
            {t('common.cancel')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
