import { useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChannelReply } from '../../../shared/contracts';
import { invoke } from '../../data/bridge';
import { Button } from '../../ui/Button';
import styles from './PermissionsPanel.module.css';

type Statuses = ChannelReply<'permissions:getStatus'>;
type PermissionKind = keyof Statuses;

const KINDS: PermissionKind[] = ['microphone', 'screen', 'accessibility'];

/** What the system doesn't let Orbelo record yet. Where nothing is missing, it shows nothing. */
export function PermissionsPanel() {
  const { t } = useTranslation();
  const [statuses, setStatuses] = useState<Statuses | null>(null);
  const [running, setRunning] = useState<PermissionKind[]>([]);
  const [visited, setVisited] = useState<PermissionKind[]>([]);

  const refresh = useCallback(async () => {
    setStatuses(await invoke('permissions:getStatus', {}));
  }, []);
  useEffect(() => {
    // The user comes back from the system's settings.
    const read = () => void refresh().catch(() => {});
    read();
    window.addEventListener('focus', read);
    return () => window.removeEventListener('focus', read);
  }, [refresh]);

  const act = async (kind: PermissionKind) => {
    setRunning((kinds) => [...kinds, kind]);
    try {
      if (kind === 'microphone') {
        await invoke('permissions:request', { kind });
      } else {
        await invoke('permissions:openSettings', { kind });
        setVisited((kinds) => [...kinds, kind]);
      }
      await refresh();
    } catch {
      // The button is there for another try.
    } finally {
      setRunning((kinds) => kinds.filter((other) => other !== kind));
    }
  };

  if (!statuses) {
    return (
      <p className={styles.checking}>
        <span className="sentence">{t('permissions.checking')}</span>
      </p>
    );
  }
  const isMissing = (kind: PermissionKind) => !['granted', 'unsupported'].includes(statuses[kind]);
  if (!KINDS.some(isMissing)) return null;
  return (
    <section className={styles.permissions}>
      <h2>{t('permissions.title')}</h2>
      {KINDS.map((kind) => (
        <div key={kind} className={styles.permission}>
          <b>{t(`permissions.${kind}.label`)}</b>
          <span className="status" data-status={statuses[kind]}>
            <span className="sentence">{t(`permissions.status.${statuses[kind]}`)}</span>
          </span>
          <p>{t(`permissions.${kind}.help`)}</p>
          {isMissing(kind) && (
            <Button
              variant="neutral"
              size="sm"
              disabled={running.includes(kind)}
              onClick={() => act(kind)}
            >
              <span className="sentence">
                {running.includes(kind)
                  ? t('permissions.opening')
                  : t(kind === 'microphone' ? 'permissions.request' : 'permissions.openSettings')}
              </span>
            </Button>
          )}
          {isMissing(kind) && visited.includes(kind) && (
            <div className={styles.stale}>
              <p>{t('permissions.staleHint')}</p>
              <Button
                variant="secondary"
                size="sm"
                onClick={() => void invoke('permissions:relaunch', {}).catch(() => {})}
              >
                {t('permissions.relaunch')}
              </Button>
            </div>
          )}
        </div>
      ))}
    </section>
  );
}
