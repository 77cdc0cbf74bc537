import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import type { PlayerToggle } from './usePlayerPlace';

/** Opens and closes the player, where the page begins without it. */
export function PlayerToggleButton({
  toggle: { visible, onToggle },
  className,
  children,
}: {
  toggle: PlayerToggle;
  className?: string;
  children?: ReactNode;
}) {
  const { t } = useTranslation();
  const title = t(visible ? 'session.cover.hidePlayer' : 'session.cover.showPlayer');
  return (
    <button
      type="button"
      className={className}
      title={title}
      aria-label={title}
      aria-expanded={visible}
      onClick={onToggle}
    >
      <Icon name={visible ? 'chevron-up' : 'play'} className={cn(!visible && 'icon-solid')} />
      {children}
    </button>
  );
}
