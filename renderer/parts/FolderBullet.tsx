import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import styles from './FolderBullet.module.css';

/** A disc in the folder's colour, or in the accent colour when it has none. */
export function FolderBullet({ icon, color }: { icon: IconName; color?: string }) {
  return (
    <span className={styles.bullet} style={{ '--bullet': color }}>
      <Icon name={icon} />
    </span>
  );
}
