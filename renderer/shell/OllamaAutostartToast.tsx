import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { subscribe } from '../data/bridge';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import styles from './notices.module.css';

type Notice = 'starting' | 'ready' | 'failed';

const READY_SHOWN_MS = 2500;
const FAILED_SHOWN_MS = 6000;

/** Why the next AI answer takes a moment longer: the local model server is being started. */
export function OllamaAutostartToast() {
  const { t } = useTranslation();
  const [notice, setNotice] = useState<Notice | null>(null);

  useEffect(
    () =>
      subscribe('llm:ollamaAutostart', (event) => {
        if (event.phase === 'starting') return setNotice('starting');
        // Why it failed is said where the answer was wanted.
        setNotice(event.ok ? 'ready' : 'failed');
        setTimeout(() => setNotice(null), event.ok ? READY_SHOWN_MS : FAILED_SHOWN_MS);
      }),
    [],
  );

  return (
    <div role="status">
      {notice === 'starting' && (
        <p className={styles.pill}>
          <span className={styles.dot} />
          {t('app.ollamaStarting')}
        </p>
      )}
      {notice === 'ready' && (
        <p className={cn(styles.pill, styles.success)}>
          <Icon name="check" />
          {t('app.ollamaReady')}
        </p>
      )}
      {notice === 'failed' && (
        <p className={cn(styles.pill, styles.failed)}>
          <Icon name="alert" />
          {t('app.ollamaFailed')}
        </p>
      )}
    </div>
  );
}
