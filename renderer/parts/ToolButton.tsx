import type { ComponentProps } from 'react';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';

/** A small button that shows only an icon, with its name as the tooltip. */
export function ToolButton({
  icon,
  iconClass,
  title,
  ...props
}: { icon: IconName; iconClass?: string; title: string } & ComponentProps<typeof Button>) {
  return (
    <Button variant="ghost" size="icon-xs" title={title} aria-label={title} {...props}>
      <Icon name={icon} className={iconClass} />
    </Button>
  );
}
