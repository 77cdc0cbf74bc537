import { useTranslation } from 'react-i18next';
import type { Space } from '../../shared/session';
import { SPACE_ORDER } from '../data/space';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import { Hint } from '../ui/Tooltip';

const SPACE_ICONS: Record<Space, IconName> = {
  business: 'briefcase',
  study: 'graduation-cap',
  legal: 'scale',
};

/** A press on the current space leads to its landing page. */
export function SpaceToggle({
  space,
  onSwitch,
  collapsed,
}: {
  space: Space;
  onSwitch: (space: Space) => void;
  collapsed: boolean;
}) {
  const { t } = useTranslation();
  return (
    <div className="segmented spaces">
      {SPACE_ORDER.map((option) => {
        const label = t(`space.${option}`);
        const button = (
          <button
            type="button"
            key={option}
            aria-pressed={option === space}
            aria-label={label}
            title={collapsed ? undefined : label}
            onClick={() => onSwitch(option)}
          >
            <Icon name={SPACE_ICONS[option]} />
            {!collapsed && <span>{label}</span>}
          </button>
        );
        return collapsed ? (
          <Hint key={option} text={label} side="right">
            {button}
          </Hint>
        ) : (
          button
        );
      })}
    </div>
  );
}
