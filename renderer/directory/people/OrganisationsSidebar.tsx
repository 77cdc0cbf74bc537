import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../../ui/Button';
import { cn } from '../../ui/cn';
import { SearchInput } from '../../ui/fields';
import { InPieces } from '../../ui/WhenNear';
import directory from '../directory.module.css';
import { useDrop } from '../entityDrag';
import { type DirectoryEntry, matches } from '../entries';
import { Portrait } from '../Portrait';
import styles from './people.module.css';
import type { PeopleDirectory } from './usePeopleDirectory';

const ROW_PX = 44;

/** The organisations in the margin: each filters the people, and takes those dropped on it. */
export function OrganisationsSidebar({
  people,
  isCollapsed,
  onCollapse,
}: {
  people: PeopleDirectory;
  isCollapsed: boolean;
  onCollapse: (isCollapsed: boolean) => void;
}) {
  const { t } = useTranslation();
  const [query, setQuery] = useState('');
  if (isCollapsed) {
    return (
      <aside className={styles.collapsed}>
        <Button
          variant="ghost"
          size="xs"
          title={t('people.sidebar.show')}
          aria-expanded={false}
          onClick={() => onCollapse(false)}
        >
          {t('people.sidebar.title')}
        </Button>
      </aside>
    );
  }
  const found = people.organisations.filter((one) => matches(one, query));
  return (
    <aside className={styles.sidebar}>
      <header>
        <h2>{t('people.sidebar.title')}</h2>
        <span className={directory.count}>{found.length}</span>
        <Button
          variant="ghost"
          size="xs"
          title={t('people.sidebar.collapse')}
          aria-expanded
          onClick={() => onCollapse(true)}
        >
          {t('people.sidebar.hide')}
        </Button>
      </header>
      <SearchInput
        label={t('people.sidebar.searchPlaceholder')}
        value={query}
        onChange={({ target }) => setQuery(target.value)}
      />
      <div className={styles.filters}>
        <InPieces items={found} height={ROW_PX}>
          {(piece) => (
            <ul>
              {piece.map((organisation) => (
                <OrganisationFilterRow
                  key={organisation.id}
                  organisation={organisation}
                  people={people}
                />
              ))}
            </ul>
          )}
        </InPieces>
        {found.length === 0 && (
          <p className="field-help">
            <span className="sentence">
              {t(query.trim() ? 'people.sidebar.noMatch' : 'entity.empty.noOrganisations')}
            </span>
          </p>
        )}
      </div>
    </aside>
  );
}

function OrganisationFilterRow({
  organisation,
  people: { selected, select, drop, linkedTextOf, peopleByOrganisation },
}: {
  organisation: DirectoryEntry;
  people: PeopleDirectory;
}) {
  const { t } = useTranslation();
  const { id, name } = organisation;
  const { isOver, target } = useDrop({
    onRecord: (dropped, altKey) => void drop(organisation, dropped, altKey),
  });
  const isSelected = selected?.id === id;
  const linkedText = linkedTextOf(organisation);
  return (
    <li>
      <button
        type="button"
        className={cn(styles.filter, isOver && directory.dropHere)}
        aria-pressed={isSelected}
        onClick={() => select(isSelected ? null : id)}
        {...target}
      >
        <Portrait {...organisation} size={2} />
        <b>{name}</b>
        {linkedText ? (
          <span className={directory.linked}>{linkedText}</span>
        ) : (
          <small>
            {t('people.linkedCount', { count: peopleByOrganisation.get(id)?.size ?? 0 })}
          </small>
        )}
      </button>
    </li>
  );
}
