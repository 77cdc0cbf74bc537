import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../data/bridge';
import { askToConfirm } from '../data/confirmations';
import { formatPosition, parsePosition } from '../data/format';
import { sessionsBus } from '../data/sessionsBus';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { MediaPanel } from './MediaPanel';
import styles from './MediaPanel.module.css';

/** Cuts a session down to a stretch of it. */
export function TrimPanel({
  sessionId,
  totalSec,
  hasVideo,
}: {
  sessionId: string;
  totalSec: number;
  hasVideo: boolean;
}) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const [from, setFrom] = useState(formatPosition(0));
  // Until somebody types one, the end is the end, also after a trim.
  const [until, setUntil] = useState<string | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<unknown>(null);

  const kept = keptRange(from, until, totalSec);
  const keptSec = kept ? kept.endSec - kept.startSec : 0;
  const apply = async () => {
    if (!kept) return;
    const question = t('session.trim.confirm', {
      start: formatPosition(kept.startSec),
      end: formatPosition(kept.endSec),
      minutes: Math.round((totalSec - keptSec) / 60),
    });
    const act = { text: t('session.trim.applyTrim'), variant: 'danger' } as const;
    if (!(await askToConfirm(question, act))) return;
    setIsBusy(true);
    setFailure(null);
    try {
      await invoke('sessions:trim', { sessionId, ...kept });
      setIsOpen(false);
      setFrom(formatPosition(0));
      setUntil(null);
      sessionsBus.emit(sessionId);
    } catch (error) {
      setFailure(error);
    }
    setIsBusy(false);
  };
  return (
    <MediaPanel
      icon="scissors"
      title={t('session.trim.title')}
      note={t('session.trim.onDisk', { duration: formatPosition(totalSec) })}
      isOpen={isOpen}
      onToggle={setIsOpen}
    >
      <p className={styles.help}>{t('session.trim.blurb')}</p>
      {hasVideo && <p className={styles.heed}>{t('session.trim.videoNote')}</p>}
      <div className={styles.ends}>
        {(
          [
            ['keepFrom', from, setFrom],
            ['keepUntil', until ?? formatPosition(totalSec), setUntil],
          ] as const
        ).map(([key, value, change]) => (
          <label key={key}>
            <span data-slot="label" className="sentence">
              {t(`session.trim.${key}`)}
            </span>
            <input
              data-slot="input"
              value={value}
              placeholder={t('session.trim.mmss')}
              disabled={isBusy}
              onChange={({ target }) => change(target.value)}
            />
          </label>
        ))}
        {kept ? (
          <p>
            {t('session.trim.keep')} <b>{formatPosition(keptSec)}</b>
            {keptSec < totalSec && (
              <>
                {' · '}
                {t('session.trim.drop')} <b>{formatPosition(totalSec - keptSec)}</b>
              </>
            )}
          </p>
        ) : (
          <p className={styles.invalid}>{t('session.trim.invalidRange')}</p>
        )}
      </div>
      <Button
        variant="danger"
        size="sm"
        disabled={isBusy || !kept || keptSec >= totalSec}
        onClick={() => void apply()}
      >
        <span className="sentence">
          {t(isBusy ? 'session.trim.trimming' : 'session.trim.applyTrim')}
        </span>
      </Button>
      {Boolean(failure) && <FailureLine of={failure} />}
    </MediaPanel>
  );
}

/** What is typed has whole seconds: up to one more than there are means the end. */
function keptRange(from: string, until: string | null, totalSec: number) {
  const startSec = parsePosition(from);
  const endSec = until === null ? totalSec : parsePosition(until);
  if (startSec === null || endSec === null || endSec <= startSec || endSec > totalSec + 1) {
    return null;
  }
  const end = Math.min(endSec, totalSec);
  return end > startSec ? { startSec, endSec: end } : null;
}
