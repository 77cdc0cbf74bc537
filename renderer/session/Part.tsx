import { type ReactNode, useId } from 'react';
import { useTranslation } from 'react-i18next';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import type { Work } from './work';

/** A part of the page: its heading with the pen of its role, its text, and what went wrong with it. */
export function Part({
  title,
  count,
  pen,
  work,
  isThere,
  className,
  children,
}: {
  title: string;
  /** Of a list's items. */
  count?: number;
  pen?: 'summary' | 'task' | 'decision';
  work: Work;
  /** There is something to read, which can be made again. */
  isThere: boolean;
  className?: string;
  children: ReactNode;
}) {
  const { t } = useTranslation();
  const titleId = useId();
  const { isBusy, error, run } = work;
  return (
    <section className={className} aria-labelledby={titleId} aria-busy={isBusy}>
      <header className="text-head">
        <h2 id={titleId}>
          <span className={cn('pen', pen && `pen-${pen}`)} />
          {title}
          {count !== undefined && <span className="text-count">{count}</span>}
        </h2>
        {isThere && pen && (
          <Button
            variant="ghost"
            size="icon-xs"
            title={t('session.card.regenerate')}
            aria-label={t('session.card.regenerate')}
            disabled={isBusy}
            onClick={run}
          >
            <Icon name="refresh" className={cn(isBusy && 'icon-spin')} />
          </Button>
        )}
      </header>
      {error && !isBusy && (
        <div className="text-error">
          <FailureLine of={error} />
          <Button variant="neutral" size="sm" onClick={run}>
            {t('pipeline.progress.retry')}
          </Button>
        </div>
      )}
      {children}
    </section>
  );
}

/** Stands where a part will be: what is missing, and the button that makes it. */
export function Missing({
  work: { isBusy, phase, error, run },
  text,
  busyText,
  action,
}: {
  work: Work;
  text: string;
  busyText: string;
  action: string;
}) {
  const { t } = useTranslation();
  if (isBusy || phase === 'queued') {
    return (
      <p className="text-missing">
        <span className="sentence">{isBusy ? busyText : t('pipeline.progress.queued')}</span>
      </p>
    );
  }
  // An error has a button of its own, and what has just been made is about to be read.
  if (error || phase === 'current' || phase === 'done') return null;
  return (
    <div className="text-missing">
      <p>{text}</p>
      <Button variant="neutral" size="sm" onClick={run}>
        <span className="sentence">{action}</span>
      </Button>
    </div>
  );
}
