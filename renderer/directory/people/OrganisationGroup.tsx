import { useTranslation } from 'react-i18next';
import { cn } from '../../ui/cn';
import directory from '../directory.module.css';
import { useDrop } from '../entityDrag';
import type { DirectoryEntry } from '../entries';
import { Portrait } from '../Portrait';
import { PersonEntries } from './PersonEntries';
import styles from './people.module.css';
import type { PeopleGroup } from './peopleGroups';
import type { PeopleDirectory } from './usePeopleDirectory';

/** The people of one organisation, or of none. Whoever is dropped beside them is linked to it. */
export function OrganisationGroup({
  group: { organisation, people: members },
  people,
  onEdit,
}: {
  group: PeopleGroup;
  people: PeopleDirectory;
  onEdit: (person: DirectoryEntry) => void;
}) {
  const { t } = useTranslation();
  const { isOver, target } = useDrop({
    onRecord: organisation
      ? (dropped, altKey) => void people.drop(organisation, dropped, altKey)
      : undefined,
  });
  const linkedText = organisation && people.linkedTextOf(organisation);
  return (
    <section className={cn(styles.group, isOver && directory.dropHere)} {...target}>
      <header>
        {organisation && <Portrait {...organisation} size={1.25} />}
        <h2>{organisation?.name ?? t('people.noOrganisation')}</h2>
        {organisation && organisation.id === people.ownCompanyId && (
          <span className="tag" title={t('people.myCompany')}>
            {t('people.mine')}
          </span>
        )}
        <span>{members.length}</span>
      </header>
      {linkedText && (
        <span className={directory.linked} role="status">
          {linkedText}
        </span>
      )}
      <PersonEntries entries={members} people={people} onEdit={onEdit} />
    </section>
  );
}
