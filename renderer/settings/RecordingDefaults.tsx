import { useTranslation } from 'react-i18next';
import { lensName, useLenses } from '../data/lenses';
import { useSettings } from '../data/settings';
import { Group, Section, Stamp } from '../parts/Section';
import { CheckRow } from '../ui/fields';
import { Choice } from './Choice';
import { useSaving } from './useSaving';

/** What happens to a new recording when nobody says otherwise. */
export function RecordingDefaults() {
  const { t } = useTranslation();
  const {
    recordingAutoPipeline = { transcribe: true, summarize: true, extract: true },
    recordingDefaultLensId = '',
  } = useSettings();
  const lenses = useLenses();
  const [save, saving] = useSaving();
  const { transcribe, summarize, extract } = recordingAutoPipeline;
  const changeSteps = (changed: { transcribe?: boolean; reads?: boolean }) => {
    const reads = changed.reads ?? (summarize || extract);
    const next = { transcribe: changed.transcribe ?? transcribe, summarize: reads, extract: reads };
    save({ recordingAutoPipeline: next });
  };
  return (
    <Section
      id="recording"
      title={t('settings.recording.title')}
      help={t('settings.recording.help')}
    >
      <Group label={t('settings.recording.defaultLens')}>
        <Choice
          label={t('settings.recording.defaultLens')}
          value={recordingDefaultLensId}
          options={[
            ['', t('settings.recording.defaultLensFallback')],
            ...lenses.map(({ id }) => [id, lensName(id, lenses, t)] as const),
          ]}
          onChange={(id) => save({ recordingDefaultLensId: id || undefined })}
        />
        <p className="field-help">{t('settings.recording.defaultLensHint')}</p>
      </Group>
      <div>
        <CheckRow
          checked={transcribe}
          onChange={(event) => changeSteps({ transcribe: event.target.checked })}
        >
          {t('settings.recording.transcribe')}
        </CheckRow>
        <CheckRow
          checked={summarize || extract}
          disabled={!transcribe}
          onChange={(event) => changeSteps({ reads: event.target.checked })}
        >
          {t('settings.recording.autoRun', {
            lens: lensName(recordingDefaultLensId || 'meetings', lenses, t),
          })}
        </CheckRow>
      </div>
      <Stamp of={saving} />
    </Section>
  );
}
