import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { subscribe } from '../data/bridge';
import { explain } from '../data/failures';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import styles from './notices.module.css';

type Notice = { phase: 'starting' } | { phase: 'ready' } | { phase: 'failed'; error: unknown };

const READY_SHOWN_MS = 2500;
const FAILED_SHOWN_MS = 6000;

/** Why the next AI answer takes a moment longer: the local model server is being started. */
export function OllamaAutostartToast() {
  const { t } = useTranslation();
  const [notice, setNotice] = useState<Notice | null>(null);

  useEffect(
    () =>
      subscribe('llm:ollamaAutostart', (event) => {
        if (event.phase === 'starting') return setNotice({ phase: 'starting' });
        setNotice(event.ok ? { phase: 'ready' } : { phase: 'failed', error: event.error });
        setTimeout(() => setNotice(null), event.ok ? READY_SHOWN_MS : FAILED_SHOWN_MS);
      }),
    [],
  );

  return (
    <div role="status">
      {notice?.phase === 'starting' && (
        <p className={styles.pill}>
          <span className={styles.dot} />
          {t('app.ollamaStarting')}
        </p>
      )}
      {notice?.phase === 'ready' && (
        <p className={cn(styles.pill, styles.success)}>
          <Icon name="check" />
          {t('app.ollamaReady')}
        </p>
      )}
      {notice?.phase === 'failed' && (
        <p className={cn(styles.pill, styles.failed)}>
          <Icon name="alert" />
          {t('app.ollamaFailed')}
          <span className={styles.detail}>
            · {t(explain(notice.error).sentence ?? 'pipeline.progress.errorTitle')}
          </span>
        </p>
      )}
    </div>
  );
}
