import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { can } from '../../shared/editions';
import { useIsSignedOut } from '../data/account';
import { invoke } from '../data/bridge';
import { comingBack } from '../data/gamification';
import { useLoaded } from '../data/useLoaded';
import { CopyButton } from '../parts/CopyButton';
import { Section } from '../parts/Section';
import { Button } from '../ui/Button';
import { CheckRow } from '../ui/fields';
import { ErrorLine } from '../ui/messages';
import styles from './SyncSection.module.css';

/** Study data on the user's other devices. */
export function SyncSection() {
  const { t } = useTranslation();
  const { value: status } = useLoaded('sync', () => invoke('sync:status', {}), comingBack);
  const [changed, setChanged] = useState<boolean | null>(null);
  const isOn = changed ?? status?.enabled ?? false;
  const isSignedOut = useIsSignedOut();

  const change = async (next: boolean) => {
    setChanged(next);
    // Never say that it is off while data still goes out.
    await invoke('sync:setEnabled', { enabled: next }).catch(async () => {
      const now = await invoke('sync:status', {}).catch(() => ({ enabled: !next }));
      setChanged(now.enabled);
    });
  };
  if (!can('contentSync')) return null;
  return (
    <Section id="sync" title={t('settings.sync.title')} help={t('settings.sync.help')}>
      <CheckRow checked={isOn} onChange={(event) => void change(event.target.checked)}>
        {t('settings.sync.toggle')}
      </CheckRow>
      {isOn && (isSignedOut || status?.hasFailed) && (
        <p className="field-help" role="status">
          {t(isSignedOut ? 'settings.sync.signedOut' : 'settings.sync.failed')}
        </p>
      )}
      {isOn && <Pairing onPaired={() => setChanged(true)} />}
    </Section>
  );
}

/** A code that the phone's app asks for. It is gone with the page. */
function Pairing({ onPaired }: { onPaired: () => void }) {
  const { t } = useTranslation();
  const [pairing, setPairing] = useState<'making' | 'failed' | { code: string } | null>(null);
  const pair = async () => {
    setPairing('making');
    const answer = await invoke('sync:pairCreate', {}).catch(() => ({ ok: false as const }));
    setPairing(answer.ok ? { code: answer.code } : 'failed');
    if (answer.ok) onPaired();
  };
  const isMaking = pairing === 'making';
  return (
    <div className={styles.pairing}>
      <p className="field-help">{t('settings.sync.pairHelp')}</p>
      <Button variant="neutral" size="sm" disabled={isMaking} onClick={() => void pair()}>
        {t(isMaking ? 'settings.sync.pairing' : 'settings.sync.pairButton')}
      </Button>
      {pairing === 'failed' && <ErrorLine>{t('settings.sync.error')}</ErrorLine>}
      {pairing && typeof pairing === 'object' && (
        <>
          <p className={styles.code} role="status">
            <code>{pairing.code}</code>
            <CopyButton getText={() => pairing.code} title={t('settings.sync.copy')} />
          </p>
          <p className="field-help">{t('settings.sync.codeHelp')}</p>
        </>
      )}
    </div>
  );
}
