import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { TranscriptionBackend } from '../../shared/settings';
import { useSettings } from '../data/settings';
import { Section, Stamp } from '../parts/Section';
import { CheckBlock } from './CheckBlock';
import { OptionCards } from './OptionCards';
import { useSaving } from './useSaving';
import { WhisperkitPicker } from './WhisperkitPicker';
import { WhisperModelPicker } from './WhisperModelPicker';

/** The program that turns speech into text, and its models. */
export function TranscriptionEngineSection() {
  const { t } = useTranslation();
  const { transcriptionBackend = 'whisper-cpp', enableLiveTranscribe = true } = useSettings();
  const [save, saving] = useSaving();
  const isStandard = transcriptionBackend === 'whisper-cpp';
  const title = (backend: TranscriptionBackend, name: string, program: string): ReactNode => (
    <>
      {backend === transcriptionBackend && <em>{t('settings.transcription.selected')}</em>}
      {name} <code>{program}</code>
    </>
  );
  return (
    <>
      <Section
        id="transcription"
        title={t('settings.transcription.engineTitle')}
        help={t('settings.transcription.engineHelp')}
      >
        <OptionCards<TranscriptionBackend>
          label={t('settings.transcription.engineTitle')}
          value={transcriptionBackend}
          options={[
            {
              value: 'whisper-cpp',
              title: title(
                'whisper-cpp',
                t('settings.transcription.engineStandard'),
                'whisper.cpp',
              ),
              blurb: t('settings.transcription.whisperCppTagline'),
              facts: t('settings.transcription.whisperCppStats'),
            },
            {
              value: 'whisperkit',
              title: title(
                'whisperkit',
                t('settings.transcription.engineLight'),
                'WhisperKit · Apple Neural Engine',
              ),
              blurb: t('settings.transcription.whisperkitTagline'),
              facts: t('settings.transcription.whisperkitStats'),
            },
          ]}
          onChange={(next) => save({ transcriptionBackend: next })}
        />
        <CheckBlock
          label={t('settings.transcription.liveTitle')}
          help={t('settings.transcription.liveHelp')}
          warning={
            isStandard && enableLiveTranscribe && t('settings.transcription.liveWhisperCppWarning')
          }
          checked={enableLiveTranscribe}
          onChange={(next) => save({ enableLiveTranscribe: next })}
        />
        <Stamp of={saving} />
      </Section>
      {isStandard ? <WhisperModelPicker /> : <WhisperkitPicker />}
    </>
  );
}
