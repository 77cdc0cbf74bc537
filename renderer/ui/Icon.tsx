import { cn } from './cn';
import { ICONS, type IconName } from './icons';

/** Always silent to assistive technology: the control around it carries the name. */
export function Icon({ name, className }: { name: IconName; className?: string }) {
  const drawing: string | undefined = ICONS[name];
  if (!drawing) return null;
  return (
    <svg className={cn('icon', className)} viewBox="0 0 24 24" aria-hidden="true">
      <path d={drawing} />
    </svg>
  );
}
