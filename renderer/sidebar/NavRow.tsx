import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import { Hint } from '../ui/Tooltip';

/** An entry of the sidebar. Collapsed it shows its icon alone, and the tooltip has to name it. */
export function NavRow({
  icon,
  label,
  tooltip = label,
  active = false,
  quiet = false,
  collapsed = false,
  onClick,
}: {
  icon: IconName;
  label: string;
  tooltip?: string;
  active?: boolean;
  quiet?: boolean;
  collapsed?: boolean;
  onClick: () => void;
}) {
  const row = (
    <button
      type="button"
      className={cn('nav-row', quiet && 'nav-row-quiet')}
      aria-current={active ? 'page' : undefined}
      aria-label={collapsed ? label : undefined}
      title={collapsed ? undefined : tooltip}
      onClick={onClick}
    >
      <Icon name={icon} />
      {!collapsed && <span className="sentence">{label}</span>}
    </button>
  );
  if (!collapsed) return row;
  return (
    <Hint text={tooltip} side="right">
      {row}
    </Hint>
  );
}
