import type { ReactNode } from 'react';
import { cn } from '../../ui/cn';
import styles from './LedgerEntry.module.css';

/** A heading in the margin, and what it is about beside the line. */
export function LedgerEntry({
  title,
  count,
  tool,
  children,
}: {
  title: string;
  count?: string;
  /** Stands beside the title. */
  tool?: ReactNode;
  children: ReactNode;
}) {
  return (
    <section className={styles.entry}>
      <header>
        <h2>{title}</h2>
        {count && <span>{count}</span>}
        {tool}
      </header>
      <div>{children}</div>
    </section>
  );
}

export function Ledger({ children }: { children: ReactNode }) {
  return <div className={cn('margin-line', styles.ledger)}>{children}</div>;
}
