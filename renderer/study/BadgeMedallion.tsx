import type { BadgeTier } from '../../shared/gamification';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import styles from './BadgeMedallion.module.css';

const BADGE_ICON: Record<string, IconName> = {
  'first-card': 'book-open',
  'first-quiz': 'target',
  'perfect-quiz': 'sparkles',
  'streak-3': 'flame',
  'streak-7': 'flame',
  'streak-30': 'flame',
  'cards-100': 'layers',
  'cards-1000': 'layers',
  'level-10': 'trophy',
  'level-25': 'trophy',
  'goal-week': 'calendar-check',
  'combo-master': 'bolt',
  'early-bird': 'sunrise',
  'night-owl': 'moon',
};

export function badgeIcon(id: string): IconName {
  return BADGE_ICON[id] ?? 'trophy';
}

/** A medal of flat metal, or the empty place where one will lie. */
export function BadgeMedallion({
  icon,
  tier,
  size = 'sm',
  locked = false,
}: {
  icon: IconName;
  tier: BadgeTier;
  size?: 'sm' | 'lg';
  locked?: boolean;
}) {
  return (
    <span
      className={styles.medal}
      data-tier={tier}
      data-size={size}
      data-locked={locked || undefined}
    >
      <Icon name={locked ? 'lock' : icon} />
    </span>
  );
}
