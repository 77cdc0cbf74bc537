import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChannelOutput } from '../../shared/contracts';
import { invoke } from '../data/bridge';
import { formatMediaBytes } from '../data/format';
import { sessionsBus } from '../data/sessionsBus';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../ui/Select';
import { MediaPanel } from './MediaPanel';
import styles from './MediaPanel.module.css';

const PRESETS = ['compact', 'balanced', 'detailed'] as const;
const MIN_SECONDS = [0, 1, 2, 5, 10];

/** Thins out a session's pictures. What goes can be taken back from the trash folder beside them. */
export function ReduceScreenshotsPanel({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const [preset, setPreset] = useState<(typeof PRESETS)[number]>('balanced');
  const [minIntervalSec, setMinIntervalSec] = useState(0);
  const [isRunning, setIsRunning] = useState(false);
  const [result, setResult] = useState<ChannelOutput<'screenshots:reduce'> | null>(null);
  const [failure, setFailure] = useState<unknown>(null);

  const run = async () => {
    setIsRunning(true);
    setResult(null);
    setFailure(null);
    try {
      setResult(
        await invoke('screenshots:reduce', {
          sessionId,
          preset,
          ...(minIntervalSec > 0 && { minIntervalSec }),
        }),
      );
      sessionsBus.emit(sessionId);
    } catch (error) {
      setFailure(error);
    }
    setIsRunning(false);
  };
  return (
    <MediaPanel
      icon="image"
      title={t('session.reduce.title')}
      note={t('session.reduce.blurb')}
      isOpen={isOpen}
      onToggle={setIsOpen}
    >
      <div className={styles.choices}>
        <Choice
          label={t('session.reduce.aggressiveness')}
          value={preset}
          options={PRESETS.map((one) => [one, t(`session.reduce.${one}`)])}
          disabled={isRunning}
          onChange={(value) => setPreset(PRESETS.find((one) => one === value) ?? preset)}
        />
        <Choice
          label={t('session.reduce.minSeconds')}
          value={String(minIntervalSec)}
          options={MIN_SECONDS.map((n) => [
            String(n),
            n === 0 ? t('session.reduce.noMinimum') : t('session.reduce.seconds', { n }),
          ])}
          disabled={isRunning}
          onChange={(value) => setMinIntervalSec(Number(value))}
        />
      </div>
      <div className={styles.run}>
        <Button variant="neutral" size="sm" disabled={isRunning} onClick={() => void run()}>
          {t(isRunning ? 'session.reduce.reducing' : 'session.reduce.reduce')}
        </Button>
        {result && (
          <span className={styles.help} role="status">
            {result.kept} {t('session.reduce.resultKept')} {result.dropped}{' '}
            {t('session.reduce.resultDropped')} {formatMediaBytes(result.bytesReclaimed)}{' '}
            {t('session.reduce.resultReclaimed')}
          </span>
        )}
      </div>
      {Boolean(failure) && <FailureLine of={failure} />}
    </MediaPanel>
  );
}

function Choice({
  label,
  value,
  options,
  disabled,
  onChange,
}: {
  label: string;
  value: string;
  options: [value: string, text: string][];
  disabled: boolean;
  onChange: (value: string) => void;
}) {
  return (
    <div>
      <span data-slot="label">{label}</span>
      <Select value={value} disabled={disabled} onValueChange={onChange}>
        <SelectTrigger size="sm" aria-label={label}>
          <SelectValue />
        </SelectTrigger>
        <SelectContent>
          {options.map(([option, text]) => (
            <SelectItem key={option} value={option}>
              <span className="sentence">{text}</span>
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </div>
  );
}
