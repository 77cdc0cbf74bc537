import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../data/bridge';
import { useSettings } from '../data/settings';
import { Row, Section, Stamp } from '../parts/Section';
import { Button } from '../ui/Button';
import { Input } from '../ui/fields';
import { useSaving } from './useSaving';
import styles from './words.module.css';

const DEFAULT_QUICK_SHORTCUT = 'CommandOrControl+Shift+R';

/** The keys that start a quick recording from any program. Typed keys count once the field is left. */
export function GlobalShortcut() {
  const { t } = useTranslation();
  const { globalRecordShortcut = DEFAULT_QUICK_SHORTCUT } = useSettings();
  const [typed, setTyped] = useState<string | null>(null);
  const [save, saving] = useSaving();
  return (
    <Section
      id="shortcuts"
      title={t('settings.shortcuts.title')}
      help={
        <>
          {t('settings.shortcuts.helpPre')} <code>{DEFAULT_QUICK_SHORTCUT}</code>
          {t('settings.shortcuts.helpPost')}
        </>
      }
    >
      <Row>
        <Input
          className={styles.keys}
          aria-label={t('settings.shortcuts.title')}
          placeholder={DEFAULT_QUICK_SHORTCUT}
          spellCheck={false}
          value={typed ?? globalRecordShortcut}
          onChange={(event) => setTyped(event.target.value)}
          onBlur={(event) => {
            save({ globalRecordShortcut: event.target.value.trim() });
            setTyped(null);
          }}
        />
        <Button
          variant="ghost"
          size="sm"
          onClick={() => save({ globalRecordShortcut: DEFAULT_QUICK_SHORTCUT })}
        >
          {t('settings.shortcuts.reset')}
        </Button>
        <Button
          variant="neutral"
          size="sm"
          onClick={() => void invoke('quickRecord:openOverlay', {}).catch(() => {})}
        >
          {t('settings.shortcuts.testNow')}
        </Button>
      </Row>
      <Stamp of={saving} />
    </Section>
  );
}
