import { useTranslation } from 'react-i18next';
import { Input } from '../../ui/fields';
import { Icon } from '../../ui/Icon';
import styles from './ReadyToRecordModal.module.css';
import { type ChangeOptions, editedAutoStop, type RecordingOptions } from './recordingOptions';

/** Ends the recording by itself after a time. */
export function AutoStopControl({
  options: { autoStop, autoStopSec },
  change,
  disabled = false,
}: {
  options: Pick<RecordingOptions, 'autoStop' | 'autoStopSec'>;
  change: ChangeOptions;
  disabled?: boolean;
}) {
  const { t } = useTranslation();
  const field = (name: 'minutes' | 'seconds', value: number, max: number, unit: string) => (
    <>
      <Input
        type="number"
        min={0}
        max={max}
        value={value}
        aria-label={unit}
        disabled={!autoStop || disabled}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) =>
          change({ autoStopSec: editedAutoStop(autoStopSec, name, target.value) })
        }
      />
      {unit}
    </>
  );
  return (
    <div className={styles.row}>
      <button
        type="button"
        className={styles.icon}
        aria-pressed={autoStop}
        aria-label={t('recording.autoStop')}
        disabled={disabled}
        onClick={() => change({ autoStop: !autoStop })}
      >
        <Icon name="timer" />
      </button>
      <b>{t('recording.autoStop')}</b>
      <div className={styles.time}>
        {field('minutes', Math.floor(autoStopSec / 60), 1440, t('recording.autoStopMinutes'))}
        {field('seconds', autoStopSec % 60, 59, t('recording.autoStopSeconds'))}
      </div>
    </div>
  );
}
