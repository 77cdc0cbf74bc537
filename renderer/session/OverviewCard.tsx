import { type ReactNode, useId } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../ui/Button';
import styles from './session.module.css';
import { TextHead } from './TextHead';

/** A list of the overview. While there is none, `onMissing` has it made. */
export function OverviewCard({
  title,
  accent,
  count,
  emptyHint,
  isBusy,
  onMissing,
  headerAction,
  children,
}: {
  title: string;
  accent: 'task' | 'decision' | 'summary' | 'mention';
  /** Null for no list. */
  count: number | null;
  emptyHint: string | null;
  isBusy: boolean;
  onMissing: (() => void) | null;
  headerAction?: ReactNode;
  children: ReactNode;
}) {
  const { t } = useTranslation();
  const titleId = useId();
  return (
    <section className={`pen-${accent}`} aria-labelledby={titleId} aria-busy={isBusy}>
      <TextHead id={titleId} title={title} count={count}>
        {headerAction}
      </TextHead>
      {onMissing && !isBusy && (
        <div className={styles.missing}>
          <p>{t('session.card.notGenerated')}</p>
          <Button variant="neutral" size="sm" onClick={onMissing}>
            {t('session.card.generate')}
          </Button>
        </div>
      )}
      {count === 0 && emptyHint && <p className={styles.missing}>{emptyHint}</p>}
      {children}
    </section>
  );
}
