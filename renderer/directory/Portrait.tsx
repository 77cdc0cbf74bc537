import type { EntityKind } from '../../shared/relations';
import { initialOf, initialsOf, inkOf, KIND_HUE } from '../parts/faces';
import { cn } from '../ui/cn';
import styles from './Portrait.module.css';

interface Pictured {
  kind: EntityKind;
  name: string;
  picture?: string;
}

/**
 * The picture of a record, or its initials on a tint of its colour. People are round, organisations
 * square, projects rounded. `size` is in rem.
 */
export function Portrait({ kind, name, picture, size = 1.75 }: Pictured & { size?: number }) {
  return (
    <span
      className={cn(styles.portrait, styles[kind], size > 2 && styles.large, KIND_HUE[kind])}
      style={{ '--size': `${size}rem`, ...(kind === 'person' && { '--pen': inkOf(name) }) }}
      aria-hidden
    >
      {picture ? <img src={picture} alt="" loading="lazy" draggable={false} /> : initialsOf(name)}
    </span>
  );
}

/** The small one beside a name in running lines. */
export function Face({ kind = 'person', name, picture }: Partial<Pictured> & { name: string }) {
  const look = picture ? { backgroundImage: `url("${picture}")` } : { '--face': inkOf(name) };
  return (
    <span className="face" data-kind={kind} style={look} aria-hidden>
      {!picture && initialOf(name)}
    </span>
  );
}
