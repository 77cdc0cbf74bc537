import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { messageOf } from '../../shared/messageOf';
import { withoutSign } from '../data/format';
import { FailureLine } from '../parts/FailureLine';
import { Button, type ButtonSize } from '../ui/Button';
import { rescueFocus } from '../ui/focus';
import { Icon } from '../ui/Icon';
import { useRecording } from './context';

/** Pauses and stops the running recording. What went wrong with that stands behind the buttons. */
export function LiveButtons({ size, className }: { size?: ButtonSize; className?: string }) {
  const { t } = useTranslation();
  const { paused, pausing, stopping, pause, resume, stop } = useRecording();
  const [failure, setFailure] = useState<string | null>(null);
  const attempt = (operation: () => Promise<void>) => () => {
    setFailure(null);
    operation().catch((error) => setFailure(messageOf(error)));
  };
  // They go with the recording, and the focus would go with them.
  useEffect(() => () => void rescueFocus(), []);
  const pauseLabel = pausing
    ? t(paused ? 'recording.resuming' : 'recording.pausing')
    : withoutSign(t(paused ? 'recording.resume' : 'recording.pauseBtn'));
  const isBusy = pausing || stopping;
  // Not `disabled`, which would take the keyboard's focus away from the button that was pressed.
  return (
    <>
      <div className={className}>
        <Button
          variant="secondary"
          size={size}
          aria-disabled={isBusy}
          onClick={isBusy ? undefined : attempt(paused ? resume : pause)}
        >
          <Icon name={paused ? 'play' : 'pause'} />
          <span className="sentence">{pauseLabel}</span>
        </Button>
        <Button
          variant="danger"
          size={size}
          aria-disabled={stopping}
          onClick={stopping ? undefined : attempt(stop)}
        >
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
