import type { EntityKind } from '../../shared/relations';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import { initialsOf } from './PersonChip';
import styles from './Portrait.module.css';

/** A record of the directory as its pages show it, whatever its kind. */
export interface DirectoryEntry {
  id: string;
  name: string;
  aliases?: string[];
  notes?: string;
  email?: string;
  picture?: string;
}

export const KIND_ICONS: Record<EntityKind, IconName> = {
  person: 'user',
  organisation: 'building',
  project: 'briefcase',
};

/** The picture of a record; without one a person's initials, or the icon of its kind. */
export function Portrait({
  kind,
  entry: { name, picture },
  large = false,
}: {
  kind: EntityKind;
  entry: DirectoryEntry;
  large?: boolean;
}) {
  return (
    <span
      className={cn(styles.portrait, large && styles.large, kind === 'person' && styles.round)}
      aria-hidden
    >
      {picture ? (
        <img src={picture} alt="" />
      ) : kind === 'person' ? (
        initialsOf(name)
      ) : (
        <Icon name={KIND_ICONS[kind]} />
      )}
    </span>
  );
}
