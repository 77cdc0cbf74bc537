import { useTranslation } from 'react-i18next';
import type { LanguageCode } from '../../shared/settings';
import { invoke } from '../data/bridge';
import { useSettings } from '../data/settings';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../ui/Select';
import { AUDIO_SOURCES, type AudioSource, type SessionPageState } from './page';
import styles from './TranscriptionBar.module.css';

/** Which tracks are transcribed, and the language that is spoken in them. */
export function TranscribeChoices({
  art: { langChoice, setLangChoice, sourceChoice, setSourceChoice },
  hasBothTracks,
  disabled,
}: {
  art: SessionPageState;
  hasBothTracks: boolean;
  disabled: boolean;
}) {
  const { t } = useTranslation();
  const { languages } = useSettings();
  const codes = [...new Set<LanguageCode>(['auto', ...languages])];
  return (
    <>
      {hasBothTracks && (
        <Choice
          title={t('session.transcribe.sourceTooltip')}
          value={sourceChoice}
          options={AUDIO_SOURCES.map((source) => [
            source,
            t(`session.transcribe.source.${source}`),
          ])}
          disabled={disabled}
          onChange={(source) => setSourceChoice(source as AudioSource)}
        />
      )}
      <Choice
        title={t('session.transcribe.languageTooltip')}
        value={langChoice}
        options={codes.map((code) => [code, t(`lang.${code}`)])}
        disabled={disabled}
        onChange={(code) => setLangChoice(code as LanguageCode)}
      />
    </>
  );
}

export function Choice({
  title,
  value,
  options,
  disabled,
  onChange,
}: {
  title: string;
  value: string;
  options: (readonly [value: string, text: string, disabled?: boolean])[];
  disabled: boolean;
  onChange: (value: string) => void;
}) {
  return (
    <Select value={value} onValueChange={onChange} disabled={disabled}>
      <SelectTrigger size="sm" className={styles.choice} title={title} aria-label={title}>
        <SelectValue />
      </SelectTrigger>
      <SelectContent position="popper">
        {options.map(([option, text, isDisabled]) => (
          <SelectItem key={option} value={option} disabled={isDisabled}>
            <span className="sentence">{text}</span>
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  );
}

export function StopButton({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  return (
    <Button
      variant="neutral"
      size="sm"
      title={t('session.transcribe.stopTooltip')}
      onClick={() => invoke('transcription:cancel', { sessionId }).catch(() => {})}
    >
      <Icon name="stop" className="icon-solid" />
      <span className="sentence">{t('session.transcribe.stopBtn')}</span>
    </Button>
  );
}
