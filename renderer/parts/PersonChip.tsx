import { useTranslation } from 'react-i18next';
import { personPhotoUrl } from '../../shared/mediaUrl';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import { initialsOf, inkOf } from './faces';
import styles from './PersonChip.module.css';

/** A person in a line of others: a face and the name. */
export function PersonChip({
  name,
  photoFile,
  tone = 'attendee',
  onOpen,
  onRemove,
  title,
  removeTitle,
  className,
}: {
  name: string;
  /** Of the people's image folder. */
  photoFile?: string;
  /** The owner has a ring in the accent colour. */
  tone?: 'attendee' | 'owner';
  onOpen?: () => void;
  onRemove?: () => void;
  title?: string;
  removeTitle?: string;
  className?: string;
}) {
  const { t } = useTranslation();
  const who = (
    <>
      <span
        className={cn('face', styles.face)}
        style={
          photoFile
            ? { backgroundImage: `url("${personPhotoUrl(photoFile)}")` }
            : { '--face': inkOf(name) }
        }
        aria-hidden
      >
        {!photoFile && initialsOf(name)}
      </span>
      {name}
    </>
  );
  const removeLabel = removeTitle ?? t('common.remove');
  return (
    <span className={cn(styles.chip, tone === 'owner' && styles.owner, className)}>
      {onOpen ? (
        <button type="button" className="person" title={title} onClick={onOpen}>
          {who}
        </button>
      ) : (
        <span className="person" title={title}>
          {who}
        </span>
      )}
      {onRemove && (
        <button
          type="button"
          className={styles.remove}
          title={removeLabel}
          aria-label={removeLabel}
          onClick={onRemove}
        >
          <Icon name="x" />
        </button>
      )}
    </span>
  );
}
