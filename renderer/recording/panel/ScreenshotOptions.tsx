import { useTranslation } from 'react-i18next';
import type { CaptureQuality } from '../../../shared/settings';
import type { TextKey } from '../../../shared/translations';
import { CheckRow } from '../../ui/fields';
import { Icon } from '../../ui/Icon';
import styles from './ManualSetupForm.module.css';
import {
  type ChangeOptions,
  INTERVAL_PRESETS,
  type RecordingOptions,
  stepInterval,
} from './recordingOptions';
import { Field, OptionSelect } from './selects';
import type { RecordingSources } from './useRecordingSources';

const WIDTHS: [number, TextKey][] = [
  [1024, 'recording.imageQualityLow'],
  [1600, 'recording.imageQualityMedium'],
  [2560, 'recording.imageQualityHigh'],
];
const QUALITIES: [CaptureQuality, TextKey][] = [
  ['compact', 'recording.capturePresetCompact'],
  ['balanced', 'recording.capturePresetBalanced'],
  ['detailed', 'recording.capturePresetDetailed'],
  ['raw', 'recording.capturePresetRaw'],
];

export interface ScreenshotOptionsProps {
  options: RecordingOptions;
  change: ChangeOptions;
  choices: Pick<RecordingSources, 'sources' | 'sourceId'>;
  openSourcePicker: () => void;
}

/** What the screenshots show, how fine they are and how often they are taken. */
export function ScreenshotOptions({
  options,
  change,
  choices: { sources, sourceId },
  openSourcePicker,
}: ScreenshotOptionsProps) {
  const { t } = useTranslation();
  const source = sources.find(({ id }) => id === sourceId);
  return (
    <div className={styles.indent}>
      <div className={styles.two}>
        <Field label={t('recording.source')}>
          {(id) => (
            <button
              type="button"
              id={id}
              className={styles.source}
              data-slot="select-trigger"
              data-size="sm"
              title={t('recording.clickToChange')}
              onClick={openSourcePicker}
            >
              {source?.thumbnailDataUrl && <img src={source.thumbnailDataUrl} alt="" />}
              <span>{source?.name ?? t('recording.primaryScreen')}</span>
              <Icon name="chevron-down" />
            </button>
          )}
        </Field>
        <Field label={t('recording.imageQuality')}>
          {(id) => (
            <OptionSelect
              id={id}
              title={t('recording.imageQualityHint')}
              value={String(options.screenshotMaxWidth)}
              options={WIDTHS.map(([width, key]) => ({ value: String(width), label: t(key) }))}
              placeholder={`${options.screenshotMaxWidth} px`}
              onChange={(width) => change({ screenshotMaxWidth: Number(width) })}
            />
          )}
        </Field>
        <Field label={t('recording.capturePreset')}>
          {(id) => (
            <OptionSelect
              id={id}
              title={t('recording.capturePresetHint')}
              value={options.captureQuality}
              options={QUALITIES.map(([value, key]) => ({ value, label: t(key) }))}
              onChange={(quality) => change({ captureQuality: quality as CaptureQuality })}
            />
          )}
        </Field>
        <fieldset className="field" title={t('recording.captureEveryHint')}>
          <legend data-slot="label">{t('recording.captureEvery')}</legend>
          <IntervalStepper
            value={options.screenshotIntervalSec}
            onChange={(screenshotIntervalSec) => change({ screenshotIntervalSec })}
          />
        </fieldset>
      </div>
      <CheckRow
        checked={options.withVideo}
        title={t('recording.recordVideoHint')}
        onChange={({ target }) => change({ withVideo: target.checked })}
      >
        {t('recording.recordVideo')}
      </CheckRow>
    </div>
  );
}

function IntervalStepper({
  value,
  onChange,
}: {
  value: number;
  onChange: (seconds: number) => void;
}) {
  const { t } = useTranslation();
  const step = (by: 1 | -1) => {
    const next = stepInterval(value, by);
    const label = t(by === 1 ? 'recording.intervalSlower' : 'recording.intervalFaster');
    // Not `disabled`, which would take the keyboard's focus away at the last step.
    return (
      <button
        type="button"
        title={label}
        aria-label={label}
        aria-disabled={next === null}
        onClick={() => next !== null && onChange(next)}
      >
        <Icon name={by === 1 ? 'plus' : 'minus'} />
      </button>
    );
  };
  return (
    <div className={styles.stepper}>
      {step(-1)}
      {INTERVAL_PRESETS.map((seconds) => (
        <button
          key={seconds}
          type="button"
          aria-pressed={seconds === value}
          onClick={() => onChange(seconds)}
        >
          {seconds}s
        </button>
      ))}
      {step(1)}
    </div>
  );
}
