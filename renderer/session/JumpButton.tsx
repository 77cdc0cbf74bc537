import { formatPosition } from '../data/format';
import { Icon } from '../ui/Icon';
import styles from './JumpButton.module.css';

/** Plays the recording from the moment that an item was spoken of. */
export function JumpButton({
  sec,
  title,
  onSeek,
}: {
  /** Undefined when nobody knows: then there is no button. */
  sec: number | undefined;
  title: string;
  onSeek: (sec: number) => void;
}) {
  if (sec === undefined) return null;
  return (
    <button type="button" className={styles.jump} title={title} onClick={() => onSeek(sec)}>
      <Icon name="play" />
      {formatPosition(sec)}
    </button>
  );
}
