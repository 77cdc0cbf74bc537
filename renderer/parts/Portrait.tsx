import type { EntityKind } from '../../shared/relations';
import { type DirectoryEntry, KIND_ICONS } from '../directory/entries';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';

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
      className={cn('portrait', large && 'portrait-large', kind === 'person' && 'portrait-round')}
      aria-hidden
    >
      {picture ? (
        <img src={picture} alt="" />
      ) : kind === 'person' ? (
        initials(name)
      ) : (
        <Icon name={KIND_ICONS[kind]} />
      )}
    </span>
  );
}

function initials(name: string): string {
  const words = name.trim().split(/\s+/);
  const letters = words.length > 1 ? [words[0], words.at(-1)] : [words[0]];
  return letters.map((word) => [...(word ?? '')][0]?.toUpperCase()).join('');
}
