import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Session } from '../../shared/session';
import { formatMediaBytes } from '../data/format';
import { ToolButton } from '../parts/ToolButton';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import type { MediaKind } from './page';
import styles from './SessionSizes.module.css';

/** What a session takes on the disk, and the ways to take less. */
export function SessionSizes({
  audioBytes,
  screenshotBytes,
  videoBytes,
  sessionId,
  sources,
  isLive = false,
  onReveal,
  onDelete,
  onDeleteType,
}: {
  audioBytes: number;
  screenshotBytes: number;
  videoBytes: number;
  sessionId: string;
  sources: Session['sources'];
  /** Nothing of a session is deleted while it is recorded. */
  isLive?: boolean;
  onReveal: () => void;
  onDelete: () => void;
  onDeleteType: (kind: MediaKind) => void;
}) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const kinds: { kind: MediaKind; label: string; bytes: number }[] = [
    { kind: 'audio', label: t('session.tech.audio'), bytes: audioBytes },
    { kind: 'screenshots', label: t('session.tech.screenshots'), bytes: screenshotBytes },
    { kind: 'video', label: t('session.tech.video'), bytes: videoBytes },
  ];
  const rows = kinds.filter(({ bytes }) => bytes > 0);
  const total = formatMediaBytes(audioBytes + screenshotBytes + videoBytes);
  return (
    <section>
      <button
        type="button"
        className={styles.head}
        aria-expanded={isOpen}
        title={t(isOpen ? 'session.tech.collapse' : 'session.tech.expand')}
        onClick={() => setIsOpen(!isOpen)}
      >
        {t('session.tech.sizesHeading')} <Icon name="chevron-right" />
        <span>{total}</span>
      </button>
      {rows.length > 0 ? (
        <div className={styles.bar}>
          {rows.map(({ kind, label, bytes }) => (
            <i
              key={kind}
              className={styles[kind]}
              style={{ flexGrow: bytes }}
              title={`${label} · ${formatMediaBytes(bytes)}`}
            />
          ))}
        </div>
      ) : (
        <p className={styles.none}>{t('session.tech.noData')}</p>
      )}
      {isOpen && (
        <>
          <ul className={styles.kinds}>
            {rows.map(({ kind, label, bytes }) => (
              <li key={kind}>
                <i className={styles[kind]} />
                <span className="sentence">{label}</span>
                <small>{formatMediaBytes(bytes)}</small>
                <ToolButton
                  icon="trash"
                  title={t('session.tech.deleteType', { label })}
                  disabled={isLive}
                  onClick={() => onDeleteType(kind)}
                />
              </li>
            ))}
          </ul>
          <div className={styles.actions}>
            <Button variant="neutral" size="xs" onClick={onReveal}>
              <span className="sentence">{t('session.revealInFinder')}</span>
            </Button>
            <Button variant="danger" size="xs" disabled={isLive} onClick={onDelete}>
              <span className="sentence">{t('session.delete')}</span>
            </Button>
            <small className={styles.sources} title={`${sessionId} · ${sources.join(', ')}`}>
              {sources.join(', ')}
            </small>
          </div>
        </>
      )}
    </section>
  );
}
