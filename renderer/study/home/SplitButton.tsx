import type { Ref } from 'react';
import { Button } from '../../ui/Button';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../ui/DropdownMenu';
import { Icon } from '../../ui/Icon';
import type { IconName } from '../../ui/icons';
import styles from './SplitButton.module.css';

/** One press for everything, and beside it a menu for one thing alone. */
export function SplitButton({
  icon,
  label,
  onMain,
  menuLabel,
  allLabel,
  options,
  emptyLabel,
  onPick,
  disabled = false,
  variant = 'primary',
  ref,
}: {
  icon: IconName;
  label: string;
  onMain: () => void;
  menuLabel: string;
  allLabel: string;
  options: { id: string; label: string }[];
  emptyLabel: string;
  onPick: (id: string) => void;
  disabled?: boolean;
  variant?: 'primary' | 'secondary';
  ref?: Ref<HTMLButtonElement>;
}) {
  return (
    <span className={styles.split}>
      <Button ref={ref} variant={variant} disabled={disabled} onClick={onMain}>
        <Icon name={icon} className={icon === 'play' ? styles.solid : undefined} />
        <span>{label}</span>
      </Button>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button variant={variant} title={menuLabel} aria-label={menuLabel}>
            <Icon name="chevron-down" />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end" className={styles.menu}>
          <DropdownMenuItem onSelect={onMain}>
            <b>{allLabel}</b>
          </DropdownMenuItem>
          <DropdownMenuSeparator />
          <DropdownMenuLabel>{menuLabel}</DropdownMenuLabel>
          {options.map((option) => (
            <DropdownMenuItem key={option.id} onSelect={() => onPick(option.id)}>
              <span className={styles.option}>{option.label}</span>
            </DropdownMenuItem>
          ))}
          {options.length === 0 && <DropdownMenuItem disabled>{emptyLabel}</DropdownMenuItem>}
        </DropdownMenuContent>
      </DropdownMenu>
    </span>
  );
}
