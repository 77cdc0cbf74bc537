import type { ComponentProps } from 'react';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import styles from './ToolRow.module.css';

/** One of the tools that stand below each other in a page's margin. */
export function ToolRow({
  icon,
  iconClass = styles.icon,
  children,
  ...props
}: { icon: IconName; iconClass?: string } & ComponentProps<'button'>) {
  return (
    <button type="button" className={styles.row} {...props}>
      <Icon name={icon} className={iconClass} />
      {children}
    </button>
  );
}
