import type { ReactNode } from 'react';
import { Icon } from '../../ui/Icon';
import type { IconName } from '../../ui/icons';
import styles from './AlertToast.module.css';

/** Something about the running recording that wants an answer, over whatever page is open. */
export function AlertToast({
  icon,
  title,
  text,
  children,
}: {
  icon: IconName;
  title: string;
  text: string;
  /** The answers. */
  children?: ReactNode;
}) {
  return (
    <section className={styles.toast} role="alert">
      <Icon name={icon} />
      <div>
        <b>{title}</b>
        <p>{text}</p>
        {children && <footer>{children}</footer>}
      </div>
    </section>
  );
}
