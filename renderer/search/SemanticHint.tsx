import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useSemanticSearch } from '../data/useSemanticSearch';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { rescueFocus } from '../ui/focus';
import { Icon } from '../ui/Icon';
import styles from './search.module.css';

/** Offers search by meaning, and says how far it has come. */
export function SemanticHint() {
  const { t } = useTranslation();
  const { status, pull, isBusy, failure, enable } = useSemanticSearch();
  const [isDismissed, setIsDismissed] = useState(false);
  // Whatever was pressed here goes away.
  useEffect(() => void rescueFocus());
  if (!status?.available) return null;
  if (pull) {
    const { bytesDone = 0, bytesTotal = 0 } = pull;
    const pct = bytesTotal > 0 ? Math.round((100 * bytesDone) / bytesTotal) : '…';
    return <Banner>{t('search.semantic.downloading', { pct })}</Banner>;
  }
  // The program may have ended while it fetched the model: then the offer stands again.
  if (status.enabled && status.modelInstalled) {
    if (!status.embedding || status.total === 0) return null;
    const pct = Math.round((100 * status.embedded) / status.total);
    return <Banner>{t('search.semantic.improving', { pct })}</Banner>;
  }
  if (isDismissed) return null;
  return (
    <>
      <Banner>
        {t('search.semantic.pitch')}
        <Button variant="secondary" size="sm" disabled={isBusy} onClick={() => void enable()}>
          {t(isBusy ? 'search.semantic.turningOn' : 'search.semantic.turnOn')}
        </Button>
        <Button
          variant="ghost"
          size="icon-sm"
          aria-label={t('search.semantic.dismiss')}
          title={t('search.semantic.dismiss')}
          onClick={() => setIsDismissed(true)}
        >
          <Icon name="x" />
        </Button>
      </Banner>
      {Boolean(failure) && <FailureLine of={failure} otherwise="search.semantic.failed" />}
    </>
  );
}

function Banner({ children }: { children: ReactNode }) {
  return (
    <div className={cn('banner', styles.hint)} role="status">
      <Icon name="sparkles" />
      {children}
    </div>
  );
}
