import { Icon } from '../../ui/Icon';
import styles from './SourceCard.module.css';

/** A screen or window to choose: its picture and its name. */
export function SourceCard({
  label,
  thumb,
  selected,
  onClick,
  size = 'compact',
}: {
  label: string;
  /** An image's address. */
  thumb: string | null;
  selected: boolean;
  onClick: () => void;
  size?: 'compact' | 'large';
}) {
  return (
    <button
      type="button"
      className={styles.card}
      title={label}
      aria-pressed={selected}
      data-size={size}
      onClick={onClick}
    >
      {thumb ? (
        <img src={thumb} alt="" loading="lazy" />
      ) : (
        <span>
          <Icon name="monitor" />
        </span>
      )}
      <b>{label}</b>
    </button>
  );
}
