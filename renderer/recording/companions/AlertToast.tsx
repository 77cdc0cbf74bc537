import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import type { IconName } from '../../ui/icons';
import styles from './AlertToast.module.css';

/** Something about the running recording that wants an answer, over whatever page is open. */
export function AlertToast({
  icon,
  title,
  text,
  onDismiss,
  children,
}: {
  icon: IconName;
  title: string;
  text: string;
  /** Absent: it stays for as long as it is true. */
  onDismiss?: () => void;
  /** Other answers. */
  children?: ReactNode;
}) {
  const { t } = useTranslation();
  return (
    <section className={styles.toast} role="alert">
      <Icon name={icon} />
      <div>
        <b>{title}</b>
        <p>{text}</p>
        {(children || onDismiss) && (
          <footer>
            {children}
            {onDismiss && (
              <Button variant="ghost" size="sm" onClick={onDismiss}>
                {t('recording.dismiss')}
              </Button>
            )}
          </footer>
        )}
      </div>
    </section>
  );
}
