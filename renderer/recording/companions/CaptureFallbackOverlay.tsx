import { useTranslation } from 'react-i18next';
import { invoke } from '../../data/bridge';
import { withoutSign } from '../../data/format';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import type { RecordingNotices, RecordingSessionInfo } from '../useRecordingControl';
import { AlertToast } from './AlertToast';
import { type FallbackKind, fallbackKind, fallbackTexts } from './fallback';

/** What became of the recorded screen, window or camera, and what can be done about it. */
export function CaptureFallbackOverlay({
  prompt,
  session,
  notices,
  stop,
}: {
  prompt: NonNullable<RecordingNotices['sourcePrompt']>;
  session: RecordingSessionInfo | null;
  notices: Pick<RecordingNotices, 'dismissSourcePrompt' | 'openSourcePicker'>;
  stop: () => Promise<void>;
}) {
  const { t } = useTranslation();
  const kind = fallbackKind(prompt, session);
  const { title, text } = fallbackTexts(prompt, kind, t);
  const { dismissSourcePrompt, openSourcePicker } = notices;
  const isCamera = kind === 'camera';

  const leaveAsItIs = () => {
    invoke('recording:cancelCaptureFallback', {}).catch(ignore);
    dismissSourcePrompt();
  };
  const stopRecording = () => {
    leaveAsItIs();
    stop().catch((error) => console.warn('[recording] stop failed:', error));
  };
  const recordScreen = () => {
    invoke('recording:switchSource', { sourceId: null }).catch(ignore);
    dismissSourcePrompt();
  };
  const chooseOther = () => {
    leaveAsItIs();
    void openSourcePicker();
  };
  const dismiss = kind === 'sharing' ? dismissSourcePrompt : leaveAsItIs;
  const look = (emphasised: FallbackKind[]) =>
    ({ size: 'sm', variant: emphasised.includes(kind) ? 'default' : 'neutral' }) as const;

  return (
    <AlertToast icon={isCamera ? 'camera' : 'frame'} title={title} text={text}>
      {(isCamera || (session?.meeting && kind !== 'sharing')) && (
        <Button {...look(['meetingLost', 'camera'])} onClick={stopRecording}>
          <Icon name="stop" className="icon-solid" />
          {withoutSign(t('recording.fallbackStopRecording'))}
        </Button>
      )}
      {!isCamera && kind !== 'recovered' && (
        <Button {...look(['lost'])} onClick={recordScreen}>
          {t('recording.fallbackFullScreen')}
        </Button>
      )}
      {!isCamera && (
        <Button {...look(['sharing'])} onClick={chooseOther}>
          {t(
            kind === 'sharing'
              ? 'recording.fallbackCaptureShared'
              : 'recording.fallbackChangeWindow',
          )}
        </Button>
      )}
      <Button variant="ghost" size="sm" onClick={dismiss}>
        {t(kind === 'lost' || kind === 'meetingLost' ? 'common.cancel' : 'recording.dismiss')}
      </Button>
    </AlertToast>
  );
}

function ignore(): void {}
