import type { ReactNode } from 'react';
import { Icon } from '../ui/Icon';
import styles from './Done.module.css';

/** Takes the place of a dialog's fields once its work is done. */
export function Done({ title, children }: { title: string; children?: ReactNode }) {
  return (
    <div className={styles.done} role="status">
      <Icon name="check" />
      <b>{title}</b>
      {children}
    </div>
  );
}
