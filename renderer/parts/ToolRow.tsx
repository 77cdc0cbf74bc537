import type { ComponentProps } from 'react';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import styles from './ToolRow.module.css';

/**
 * One of the tools that stand below each other in a page's margin. While `isBusy` it takes no press, and
 * keeps the focus, which a disabled button would lose.
 */
export function ToolRow({
  icon,
  iconClass = styles.icon,
  isBusy = false,
  children,
  ...props
}: { icon: IconName; iconClass?: string; isBusy?: boolean } & ComponentProps<'button'>) {
  return (
    <button
      type="button"
      className={styles.row}
      {...props}
      {...(isBusy && { 'aria-disabled': true, onClick: undefined })}
    >
      <Icon name={icon} className={iconClass} />
      {children}
    </button>
  );
}
