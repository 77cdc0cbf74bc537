import type { Ref } from 'react';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';

/** An entry of the sidebar. Collapsed it shows its icon alone, and its title has to name it. */
export function NavRow({
  icon,
  label,
  tooltip = label,
  active = false,
  quiet = false,
  collapsed = false,
  onClick,
  ref,
}: {
  icon: IconName;
  label: string;
  tooltip?: string;
  active?: boolean;
  quiet?: boolean;
  collapsed?: boolean;
  onClick: () => void;
  ref?: Ref<HTMLButtonElement>;
}) {
  // What can be read needs no title that repeats it.
  const title = collapsed || tooltip !== label ? tooltip : undefined;
  return (
    <button
      type="button"
      className={cn('nav-row', quiet && 'nav-row-quiet')}
      aria-current={active ? 'page' : undefined}
      aria-label={collapsed ? label : undefined}
      title={title}
      onClick={onClick}
      ref={ref}
    >
      <Icon name={icon} />
      {!collapsed && <span className="sentence">{label}</span>}
    </button>
  );
}
