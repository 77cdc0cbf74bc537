import { useTranslation } from 'react-i18next';
import type { DirectoryEntry } from '../entries';
import { Portrait } from '../Portrait';
import styles from './cards.module.css';
import { EntityCard, type EntityCardProps } from './EntityCard';
import type { CardMode } from './useEntityDirectory';

export function OrganisationCard(props: EntityCardProps) {
  const { entry, directory } = props;
  return (
    <EntityCard
      {...props}
      facts={<LinkedPeople people={directory.peopleOf(entry)} mode={directory.cardMode} />}
    />
  );
}

const MOST_AVATARS = 5;
const MOST_PEOPLE = 4;

function LinkedPeople({ people, mode }: { people: DirectoryEntry[]; mode: CardMode }) {
  const { t } = useTranslation();
  if (mode === 'name') return null;
  if (mode === 'avatars') {
    return (
      <span className={styles.circles}>
        {people.slice(0, MOST_AVATARS).map((person) => (
          <span key={person.id} title={person.name}>
            <Portrait {...person} size={2.25} />
          </span>
        ))}
        <Others count={people.length - MOST_AVATARS} />
      </span>
    );
  }
  if (people.length === 0)
    return <span className={styles.nobody}>{t('entity.noLinkedPeople')}</span>;
  return (
    <span className={styles.people}>
      {people.slice(0, MOST_PEOPLE).map((person) => (
        <span key={person.id}>
          <Portrait {...person} />
          <span>{person.name}</span>
        </span>
      ))}
      <Others count={people.length - MOST_PEOPLE} />
    </span>
  );
}

function Others({ count }: { count: number }) {
  return count > 0 && <span className={styles.others}>+{count}</span>;
}
