import { type ReactNode, useId } from 'react';
import { useTranslation } from 'react-i18next';
import { formatDate } from '../data/format';
import type { Attempts } from '../data/useAttempts';
import { cn } from '../ui/cn';
import { FailureLine } from './FailureLine';
import styles from './Section.module.css';

/** A chapter of the settings. Links lead to its `id`. */
export function Section({
  id,
  title,
  help,
  action,
  children,
}: {
  id?: string;
  title: string;
  help?: ReactNode;
  /** Stands at the right of the title. */
  action?: ReactNode;
  children?: ReactNode;
}) {
  const titleId = useId();
  return (
    <section id={id} className={styles.section} aria-labelledby={titleId}>
      <header className={styles.head}>
        <div>
          <h2 id={titleId} tabIndex={-1}>
            {title}
          </h2>
          {help && <p className={styles.help}>{help}</p>}
        </div>
        {action}
      </header>
      {children}
    </section>
  );
}

/** Controls under a heading of their own. */
export function Group({ label, children }: { label: string; children: ReactNode }) {
  return (
    <fieldset className={styles.group}>
      <legend data-slot="label">{label}</legend>
      {children}
    </fieldset>
  );
}

/** Controls beside each other. */
export function Row({ className, children }: { className?: string; children: ReactNode }) {
  return <div className={cn(styles.row, className)}>{children}</div>;
}

/** When the section last saved something, or why it couldn't. */
export function Stamp({ of: { doneAt, failure } }: { of: Attempts }) {
  const { t } = useTranslation();
  if (failure) return <FailureLine of={failure} />;
  if (!doneAt) return null;
  return (
    <p className={styles.stamp} role="status">
      {t('settings.savedAt', { time: formatDate(doneAt, { timeStyle: 'medium' }) })}
    </p>
  );
}
