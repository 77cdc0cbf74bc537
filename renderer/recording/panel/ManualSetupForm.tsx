import type { TFunction } from 'i18next';
import { useTranslation } from 'react-i18next';
import type { LanguageCode } from '../../../shared/settings';
import { withoutSign } from '../../data/format';
import { Button } from '../../ui/Button';
import { CheckRow } from '../../ui/fields';
import { Icon } from '../../ui/Icon';
import { useRecording } from '../context';
import styles from './ManualSetupForm.module.css';
import { capturesNothing } from './pendingStart';
import type { ChangeOptions, RecordingOptions } from './recordingOptions';
import { ScreenshotOptions, type ScreenshotOptionsProps } from './ScreenshotOptions';
import { Field, LanguageSelect, MicrophoneSelect, OptionSelect } from './selects';
import type { RecordingSources } from './useRecordingSources';

interface ManualSetupProps extends ScreenshotOptionsProps {
  languageOptions: LanguageCode[];
  choices: RecordingSources;
  hasSystemAudio: boolean;
  /** What the recording will be read for. */
  extractLensLabel: string;
  onStart: () => void;
}

/** Everything that can be said of a recording. The presets, too, take from it what they leave open. */
export function ManualSetupForm(props: ManualSetupProps) {
  const { options, change, languageOptions, choices, openSourcePicker, onStart } = props;
  const { t } = useTranslation();
  const { starting } = useRecording();
  const { withMic, withSystemAudio, withScreenshots, withCamera } = options;
  const hasAudio = withMic || withSystemAudio;
  const isEmpty = capturesNothing(options);
  return (
    <details className={styles.manual}>
      <summary>
        <Icon name="chevron-right" />
        {t('recording.manualSetup')}
      </summary>
      <div className={styles.body}>
        <div className={styles.two}>
          <Field label={t('recording.inputDevice')}>
            {(id) => <MicrophoneSelect id={id} disabled={!withMic} />}
          </Field>
          <Field label={t('recording.language')}>
            {(id) => (
              <LanguageSelect
                id={id}
                value={options.language}
                codes={languageOptions}
                disabled={!hasAudio}
                title={hasAudio ? undefined : t('recording.languageNeedsMic')}
                onChange={(language) => change({ language })}
              />
            )}
          </Field>
        </div>
        <div>
          <CheckRow
            checked={withMic}
            onChange={({ target }) => change({ withMic: target.checked })}
          >
            {t('recording.captureMic')}
          </CheckRow>
          <CheckRow
            checked={withSystemAudio}
            disabled={!props.hasSystemAudio}
            onChange={({ target }) => change({ withSystemAudio: target.checked })}
          >
            {t('recording.captureSystemAudio')}
          </CheckRow>
          <CheckRow
            checked={withScreenshots}
            onChange={({ target: { checked } }) =>
              change({ withScreenshots: checked, ...(checked && { withCamera: false }) })
            }
          >
            {t('recording.captureScreenshots')}
            <span className="field-help">· {rateText(options.screenshotIntervalSec, t)}</span>
          </CheckRow>
          {withScreenshots && (
            <ScreenshotOptions
              options={options}
              change={change}
              choices={choices}
              openSourcePicker={openSourcePicker}
            />
          )}
          <CheckRow
            checked={withCamera}
            onChange={({ target: { checked } }) =>
              change({ withCamera: checked, ...(checked && { withScreenshots: false }) })
            }
          >
            {t('recording.captureCamera')}
          </CheckRow>
          {withCamera && (
            <div className={styles.indent}>
              <div className={styles.two}>
                <Field label={t('recording.cameraDevice')}>
                  {(id) => (
                    <OptionSelect
                      id={id}
                      value={choices.cameraId}
                      options={choices.cameras.map(({ deviceId, label }) => ({
                        value: deviceId,
                        label,
                      }))}
                      placeholder={t('recording.cameraDefault')}
                      onChange={choices.setCameraId}
                    />
                  )}
                </Field>
              </div>
            </div>
          )}
        </div>
        <AfterStopOptions
          options={options}
          change={change}
          hasAudio={hasAudio}
          extractLensLabel={props.extractLensLabel}
        />
        <div className={styles.start}>
          <Button disabled={starting || isEmpty} onClick={onStart}>
            <i className="pen" />
            <span className="sentence">
              {starting ? t('recording.starting') : withoutSign(t('recording.recordWithOptions'))}
            </span>
          </Button>
          {isEmpty && (
            <p className="field-help">
              <span className="sentence">{t('recording.pickSourceHint')}</span>
            </p>
          )}
        </div>
      </div>
    </details>
  );
}

function rateText(intervalSec: number, t: TFunction): string {
  if (intervalSec < 1) return t('recording.intervalPerSec', { n: Math.round(1 / intervalSec) });
  const n = Number.isInteger(intervalSec) ? intervalSec : intervalSec.toFixed(2);
  return t('recording.intervalEvery', { n });
}

/** A box that waits for another one keeps its choice, and shows it again later. */
function AfterStopOptions({
  options: { autoTranscribe, autoSummarize, autoExtract },
  change,
  hasAudio,
  extractLensLabel,
}: {
  options: RecordingOptions;
  change: ChangeOptions;
  hasAudio: boolean;
  extractLensLabel: string;
}) {
  const { t } = useTranslation();
  const isRead = hasAudio && autoTranscribe;
  return (
    <div>
      <h2>
        {t('recording.afterStop')}{' '}
        {!hasAudio && <span className="field-help">{t('recording.afterStopDisabled')}</span>}
      </h2>
      <CheckRow
        checked={isRead}
        disabled={!hasAudio}
        onChange={({ target }) => change({ autoTranscribe: target.checked })}
      >
        {t('recording.transcribe')}
      </CheckRow>
      <CheckRow
        checked={isRead && autoSummarize}
        disabled={!isRead}
        onChange={({ target }) => change({ autoSummarize: target.checked })}
      >
        {t('recording.summarize')}
      </CheckRow>
      <CheckRow
        checked={isRead && autoExtract}
        disabled={!isRead}
        onChange={({ target }) => change({ autoExtract: target.checked })}
      >
        {t('recording.extract')}
        {extractLensLabel && <span className="field-help">· {extractLensLabel}</span>}
      </CheckRow>
    </div>
  );
}
