import { useTranslation } from 'react-i18next';
import { useNavigate } from '../../data/navigation';
import { Button } from '../../ui/Button';
import { cn } from '../../ui/cn';
import directory from '../directory.module.css';
import { setEntityDrag, useDrop } from '../entityDrag';
import type { DirectoryEntry } from '../entries';
import { Portrait } from '../Portrait';
import styles from './people.module.css';
import type { PeopleDirectory } from './usePeopleDirectory';

/** A person in the list, as a row or a card: to open, to edit, to drag, and to drop others on. */
export function PersonEntry({
  person,
  isCard = false,
  people: { ownerPersonId, drop, linkedTextOf },
  onEdit,
}: {
  person: DirectoryEntry;
  isCard?: boolean;
  people: PeopleDirectory;
  onEdit: (person: DirectoryEntry) => void;
}) {
  const { t } = useTranslation();
  const { openEntity } = useNavigate();
  const { isOver, target } = useDrop({
    onRecord: (dropped, altKey) => void drop(person, dropped, altKey),
  });
  const isOwner = person.id === ownerPersonId;
  const linkedText = linkedTextOf(person);
  return (
    <li
      className={cn(
        isCard ? styles.card : styles.row,
        isOwner && styles.owner,
        isOver && directory.dropHere,
      )}
      draggable
      onDragStart={(event) => setEntityDrag(event, person)}
      {...target}
    >
      <button type="button" className={styles.open} onClick={() => openEntity('person', person.id)}>
        <Portrait {...person} size={isCard ? 4 : 1.75} />
        <b>
          {person.name}
          {isOwner && <span className="tag">{t('people.you')}</span>}
        </b>
      </button>
      {isCard && person.aliases && (
        <p className={directory.also}>
          {t('people.alsoPrefix')} {person.aliases.join(', ')}
        </p>
      )}
      {isCard && person.notes && <p className={styles.notes}>{person.notes}</p>}
      {linkedText && (
        <span className={directory.linked} role="status">
          {linkedText}
        </span>
      )}
      <Button
        variant="ghost"
        size="xs"
        className={directory.onHover}
        aria-label={`${t('common.edit')}: ${person.name}`}
        onClick={() => onEdit(person)}
      >
        {t('common.edit')}
      </Button>
    </li>
  );
}
