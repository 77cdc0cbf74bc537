import type { TFunction } from 'i18next';
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { CaptureSource } from '../../../shared/contracts/recording';
import type { LanguageCode } from '../../../shared/settings';
import { FailureLine } from '../../parts/FailureLine';
import { Button } from '../../ui/Button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
} from '../../ui/Dialog';
import { Icon } from '../../ui/Icon';
import type { IconName } from '../../ui/icons';
import { AutoStopControl } from './AutoStopControl';
import { capturesNothing, isSourceMissing, type PendingStart } from './pendingStart';
import styles from './ReadyToRecordModal.module.css';
import type { ChangeOptions, RecordingOptions } from './recordingOptions';
import { LanguageSelect, MicrophoneSelect } from './selects';
import type { CameraOption } from './useRecordingSources';

export interface ReadyToRecordProps {
  config: PendingStart;
  changeConfig: (patch: Partial<PendingStart>) => void;
  options: RecordingOptions;
  change: ChangeOptions;
  languageOptions: LanguageCode[];
  sources: CaptureSource[];
  cameras: CameraOption[];
  hasSystemAudio: boolean;
  starting: boolean;
  /** Why the last try began nothing. */
  failure: string | null;
  onPickSource: () => void;
  onPickCamera: () => void;
  onStart: () => void;
  onCancel: () => void;
}

/** What is about to be recorded. Every recording that begins on the page passes here. */
export function ReadyToRecordModal(props: ReadyToRecordProps) {
  const { config, changeConfig, languageOptions, sources, cameras, starting, failure } = props;
  const { t } = useTranslation();
  const { mode, withMic, withSystemAudio, language } = config;
  const content = useRef<HTMLDivElement>(null);
  const startButton = useRef<HTMLButtonElement>(null);
  const hasAudio = withMic || withSystemAudio;
  const sourceMissing = isSourceMissing(config);
  const nothingCaptures = capturesNothing(config);
  const nextLanguage = () => {
    const at = Math.max(0, languageOptions.indexOf(language));
    changeConfig({ language: languageOptions[(at + 1) % languageOptions.length] });
  };
  const cancel = () => !starting && props.onCancel();

  return (
    <Dialog open onOpenChange={cancel}>
      <DialogContent
        ref={content}
        showCloseButton={false}
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          const first = startButton.current?.disabled
            ? content.current?.querySelector<HTMLElement>('button:enabled')
            : startButton.current;
          // In a small window the start is further down: the dialog is read from its beginning.
          first?.focus({ preventScroll: true });
        }}
      >
        <DialogTitle>{t('recording.ready.title')}</DialogTitle>
        <DialogDescription>{sourceLabel(config, sources, cameras, t)}</DialogDescription>
        {config.meeting && withMic && withSystemAudio && (
          <p data-slot="dialog-description">{t('recording.ready.meetingNote')}</p>
        )}
        <div className={styles.cards}>
          <ControlCard
            icon="frame"
            title={t('recording.ready.tiles.sourceChoice')}
            value={
              mode === 'voice'
                ? t('recording.ready.audioOnly')
                : t(sourceMissing ? 'recording.ready.chooseWindow' : 'recording.clickToChange')
            }
            tone={sourceMissing ? 'attention' : mode === 'voice' ? undefined : 'active'}
            disabled={mode === 'voice'}
            onClick={mode === 'camera' ? props.onPickCamera : props.onPickSource}
          />
          <ControlCard
            icon="volume"
            title={t('recording.ready.tiles.systemAudio')}
            value={t(withSystemAudio ? 'common.on' : 'common.off')}
            tone={withSystemAudio ? 'active' : undefined}
            pressed={withSystemAudio}
            disabled={!props.hasSystemAudio}
            onClick={() => changeConfig({ withSystemAudio: !withSystemAudio })}
          />
        </div>
        <div className={styles.row}>
          <button
            type="button"
            className={styles.icon}
            aria-pressed={withMic}
            aria-label={t('recording.ready.tiles.microphone')}
            onClick={() => changeConfig({ withMic: !withMic })}
          >
            <Icon name="mic" />
          </button>
          <b>{t('recording.ready.tiles.microphone')}</b>
          {withMic ? (
            <MicrophoneSelect aria-label={t('recording.inputDevice')} />
          ) : (
            <span className="field-help">{t('recording.ready.micOff')}</span>
          )}
        </div>
        <div className={styles.row}>
          <button
            type="button"
            className={styles.icon}
            aria-label={t('recording.ready.tiles.language')}
            disabled={!hasAudio}
            onClick={nextLanguage}
          >
            <Icon name="globe" />
          </button>
          <b>{t('recording.ready.tiles.language')}</b>
          {hasAudio ? (
            <LanguageSelect
              aria-label={t('recording.ready.tiles.language')}
              value={language}
              codes={languageOptions}
              onChange={(code) => changeConfig({ language: code })}
            />
          ) : (
            <span className="field-help sentence">{t('recording.languageNeedsMic')}</span>
          )}
        </div>
        <AutoStopControl options={props.options} change={props.change} disabled={starting} />
        {nothingCaptures && (
          <p className={styles.hint} role="status">
            <span className="sentence">{t('recording.pickSourceHint')}</span>
          </p>
        )}
        {failure && <FailureLine of={failure} />}
        <DialogFooter>
          <Button variant="ghost" disabled={starting} onClick={cancel}>
            {t('common.cancel')}
          </Button>
          <Button
            ref={startButton}
            variant="primary"
            disabled={sourceMissing || nothingCaptures}
            aria-disabled={starting}
            title={sourceMissing ? t('recording.ready.chooseWindow') : undefined}
            onClick={starting ? undefined : props.onStart}
          >
            <span className="sentence">
              {t(starting ? 'recording.starting' : 'recording.ready.start')}
            </span>
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

/** What is recorded, in the words of the system. */
export function sourceLabel(
  config: PendingStart,
  sources: CaptureSource[],
  cameras: CameraOption[],
  t: TFunction,
): string {
  const { mode, sourceId, cameraId, requireSource } = config;
  if (mode === 'voice') return t('recording.ready.audioOnly');
  if (mode === 'camera') {
    const camera = cameras.find(({ deviceId }) => deviceId === cameraId);
    return camera?.label ?? t('recording.cameraDefault');
  }
  if (sourceId) return sources.find(({ id }) => id === sourceId)?.name ?? sourceId;
  return t(requireSource ? 'recording.ready.chooseWindow' : 'recording.ready.entireScreen');
}

function ControlCard({
  icon,
  title,
  value,
  tone,
  pressed,
  disabled,
  onClick,
}: {
  icon: IconName;
  title: string;
  value: string;
  tone?: 'active' | 'attention';
  pressed?: boolean;
  disabled?: boolean;
  onClick: () => void;
}) {
  return (
    <button
      type="button"
      className={styles.card}
      data-tone={tone}
      aria-pressed={pressed}
      disabled={disabled}
      onClick={onClick}
    >
      <span className={styles.icon}>
        <Icon name={icon} />
      </span>
      <b>{title}</b>
      <span className={styles.value}>
        <span className="sentence">{value}</span>
      </span>
    </button>
  );
}
