import { type ReactNode, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire } from '../../shared/records';
import type { LanguageCode, Settings } from '../../shared/settings';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { Label } from '../ui/fields';
import { Icon } from '../ui/Icon';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../ui/Select';
import { useRecording } from './context';
import { defaultTitle } from './defaultTitle';
import { LiveRecording } from './LiveRecording';
import './recording.css';

export interface NewRecordingViewProps {
  settings: Settings;
  activeFolder: FolderWire | null;
  /** Files the new session in the folder, then opens its page. */
  onSessionStarted: (sessionId: string) => void;
}

const ALL_STEPS = { transcribe: true, summarize: true, extract: true };

/** Where a recording is started and stopped. */
export function NewRecordingView({ settings, onSessionStarted }: NewRecordingViewProps) {
  const { t } = useTranslation();
  const recording = useRecording();
  const [language, setLanguage] = useState<LanguageCode>(
    settings.lastRecordLanguage ?? settings.languages[0] ?? 'auto',
  );
  if (recording.recording) return <LiveRecording />;

  const start = async () => {
    const { transcribe, summarize, extract } = settings.recordingAutoPipeline ?? ALL_STEPS;
    const started = await recording.start({
      title: defaultTitle(),
      withMic: true,
      withSystemAudio: true,
      language,
      // Without a transcript there is nothing to read.
      afterStop: {
        transcribe,
        summarize: transcribe && summarize,
        extract: transcribe && extract,
      },
    });
    if (started) onSessionStarted(started.id);
  };

  const microphones = recording.devices.filter(({ deviceId }) => deviceId);
  const languages = new Set<LanguageCode>(['auto', ...settings.languages, language]);
  const problem = recording.startError ?? recording.micError;
  return (
    <section className="recording-start">
      <div className="recording-options">
        {microphones.length > 0 ? (
          <Option
            label={t('recording.inputDevice')}
            value={recording.selectedDeviceId ?? ''}
            onChange={recording.setSelectedDeviceId}
          >
            {microphones.map(({ deviceId, label }) => (
              <SelectItem key={deviceId} value={deviceId}>
                {label}
              </SelectItem>
            ))}
          </Option>
        ) : (
          <div className="field">
            <Label asChild>
              <span>{t('recording.inputDevice')}</span>
            </Label>
            <p className="recording-no-device">
              <span className="sentence">{t('recording.noDevices')}</span>
            </p>
          </div>
        )}
        <Option
          label={t('recording.language')}
          value={language}
          onChange={(code) => setLanguage(code as LanguageCode)}
        >
          {[...languages].map((code) => (
            <SelectItem key={code} value={code}>
              {t(`lang.${code}`)}
            </SelectItem>
          ))}
        </Option>
      </div>
      <Button variant="primary" disabled={recording.starting} onClick={start}>
        <Icon name="mic" />
        <span className="sentence">
          {t(recording.starting ? 'recording.starting' : 'recording.ready.start')}
        </span>
      </Button>
      {problem && <FailureLine of={problem} />}
    </section>
  );
}

function Option({
  label,
  value,
  onChange,
  children,
}: {
  label: string;
  value: string;
  onChange: (value: string) => void;
  children: ReactNode;
}) {
  const id = useId();
  return (
    <div className="field">
      <Label htmlFor={id}>{label}</Label>
      <Select value={value} onValueChange={onChange}>
        <SelectTrigger id={id} size="sm">
          <SelectValue />
        </SelectTrigger>
        <SelectContent>{children}</SelectContent>
      </Select>
    </div>
  );
}
