import type { ReactNode } from 'react';
import { cn } from '../ui/cn';
import styles from './session.module.css';

/** The head of a text or a list: the pen of its role, its name, and its tools at the right. */
export function TextHead({
  id,
  title,
  pen,
  count,
  children,
}: {
  id?: string;
  title: string;
  pen?: 'summary' | 'task' | 'decision' | 'mention';
  count?: number | null;
  children?: ReactNode;
}) {
  return (
    <header className={styles.textHead}>
      <h2 id={id}>
        <span className={cn('pen', pen && `pen-${pen}`)} />
        <span className="sentence">{title}</span>
        {typeof count === 'number' && <span className={styles.count}>{count}</span>}
      </h2>
      {children}
    </header>
  );
}
