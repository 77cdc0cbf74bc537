import { useTranslation } from 'react-i18next';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../ui/Select';
import type { Recording } from '../useRecordingControl';
import { AlertToast } from './AlertToast';
import { SILENCE_WATCH_SEC, type SilenceWatchdog } from './useSilenceWatchdog';

/** A choice can't have an empty value. */
const DEFAULT = 'default-microphone';

/** Offers another microphone in place of one that delivers nothing. */
export function SilenceWarningOverlay({
  recording,
  watchdog,
}: {
  recording: Pick<Recording, 'devices' | 'selectedDeviceId' | 'setSelectedDeviceId'>;
  watchdog: SilenceWatchdog;
}) {
  const { t } = useTranslation();
  const microphones = recording.devices.filter(({ deviceId }) => deviceId);
  const choose = (value: string) => {
    recording.setSelectedDeviceId(value === DEFAULT ? null : value);
    watchdog.restart();
  };
  return (
    <AlertToast
      icon="mic"
      title={t('recording.micSilentTitle')}
      text={t('recording.micSilentBody', { seconds: SILENCE_WATCH_SEC })}
      onDismiss={watchdog.dismiss}
    >
      <Select value={recording.selectedDeviceId || DEFAULT} onValueChange={choose}>
        <SelectTrigger size="sm" aria-label={t('recording.inputDevice')}>
          <SelectValue />
        </SelectTrigger>
        <SelectContent position="popper">
          <SelectItem value={DEFAULT}>{t('recording.systemDefault')}</SelectItem>
          {microphones.map(({ deviceId, label }) => (
            <SelectItem key={deviceId} value={deviceId}>
              {label}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </AlertToast>
  );
}
