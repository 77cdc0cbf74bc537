import { useTranslation } from 'react-i18next';
import type { Space } from '../../shared/session';
import { useNavigate, usePlace } from '../data/navigation';
import { SPACE_ORDER } from '../data/space';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import styles from './Sidebar.module.css';

const SPACE_ICONS: Record<Space, IconName> = {
  business: 'briefcase',
  study: 'graduation-cap',
  legal: 'scale',
};

/** A press on the current space leads to its landing page. */
export function SpaceToggle({ collapsed }: { collapsed: boolean }) {
  const { t } = useTranslation();
  const { space } = usePlace();
  const { switchSpace } = useNavigate();
  return (
    <div className={cn('segmented', styles.spaces)}>
      {SPACE_ORDER.map((option) => {
        const label = t(`space.${option}`);
        return (
          <button
            type="button"
            key={option}
            aria-pressed={option === space}
            aria-label={label}
            title={collapsed ? label : undefined}
            onClick={() => switchSpace(option)}
          >
            <Icon name={SPACE_ICONS[option]} />
            {!collapsed && <span>{label}</span>}
          </button>
        );
      })}
    </div>
  );
}
