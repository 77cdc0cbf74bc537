import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { SearchInput } from '../ui/fields';
import { Empty } from '../ui/messages';
import { Segmented } from '../ui/Segmented';
import { InPieces } from '../ui/WhenNear';
import directory from './directory.module.css';
import { PersonEditor } from './editor/PersonEditor';
import type { DirectoryEntry } from './entries';
import { OrganisationGroup } from './people/OrganisationGroup';
import { OrganisationsSidebar } from './people/OrganisationsSidebar';
import { PersonEntries } from './people/PersonEntries';
import styles from './people/people.module.css';
import { type PeopleDirectory, usePeopleDirectory } from './people/usePeopleDirectory';
import { LinkPicker } from './relations/LinkPicker';

const GROUP_PX = 70; // with its neighbours in the same row

/** Everybody, by organisation or as cards. Dropping one on another links them. */
export function PeoplePage() {
  const { t } = useTranslation();
  const people = usePeopleDirectory();
  const { selected, select, viewMode, setViewMode, failure, pendingLink, setPendingLink } = people;
  const [editing, setEditing] = useState<'new' | DirectoryEntry | null>(null);
  const [isCollapsed, setIsCollapsed] = useState(false);
  return (
    <div className="page">
      <header className={directory.pageHead}>
        <h1>
          {t('people.title')} <span className={directory.count}>{people.people.length}</span>
        </h1>
        <Segmented
          label={t('people.viewToggle.ariaLabel')}
          value={viewMode}
          options={[
            ['companies', t('people.viewToggle.byCompany')],
            ['people', t('people.viewToggle.byPerson')],
          ]}
          disabled={selected !== undefined}
          title={selected && t('people.viewToggle.disabledTitle')}
          onChange={setViewMode}
        />
        <SearchInput
          label={t('people.searchPlaceholder')}
          value={people.query}
          onChange={({ target }) => people.setQuery(target.value)}
        />
        <Button onClick={() => setEditing('new')}>{t('people.addPerson')}</Button>
      </header>
      {Boolean(failure) && <FailureLine of={failure} />}

      <div className={cn('margin-line', styles.page, isCollapsed && styles.wide)}>
        <div>
          {selected && (
            <div className={styles.filterLine}>
              {t('people.organisationFilterLabel')} <b>{selected.name}</b>
              <Button variant="ghost" size="sm" onClick={() => select(null)}>
                {t('people.clear')}
              </Button>
            </div>
          )}
          <PeopleList people={people} onEdit={setEditing} />
        </div>
        <OrganisationsSidebar
          people={people}
          isCollapsed={isCollapsed}
          onCollapse={setIsCollapsed}
        />
      </div>

      {editing && (
        <PersonEditor
          person={editing === 'new' ? undefined : editing}
          onClose={() => setEditing(null)}
          onSaved={async () => {
            setEditing(null);
            await people.readAgain();
          }}
        />
      )}
      {pendingLink && (
        <LinkPicker
          self={pendingLink.target}
          preselected={pendingLink.dropped}
          onLinked={() => people.confirmLink(pendingLink.target, pendingLink.dropped)}
          onClose={() => setPendingLink(null)}
        />
      )}
    </div>
  );
}

function PeopleList({
  people,
  onEdit,
}: {
  people: PeopleDirectory;
  onEdit: (person: DirectoryEntry) => void;
}) {
  const { t } = useTranslation();
  const { isLoading, selected, viewMode, query, groups, flat } = people;
  if (isLoading) return <p className="field-help page-loading">{t('common.loading')}</p>;

  const isFlat = viewMode === 'people' || selected !== undefined;
  if ((isFlat ? flat : groups).length === 0) {
    const why = selected ? 'noLinkedForOrg' : query.trim() ? 'noMatch' : 'noPeople';
    return <Empty text={t(`people.empty.${why}`)} />;
  }
  if (isFlat) {
    return <PersonEntries entries={flat} isCard people={people} onEdit={onEdit} />;
  }
  return (
    <InPieces items={groups} height={GROUP_PX}>
      {(piece) => (
        <div className={styles.groups}>
          {piece.map((group) => (
            <OrganisationGroup
              key={group.organisation?.id ?? 'none'}
              group={group}
              people={people}
              onEdit={onEdit}
            />
          ))}
        </div>
      )}
    </InPieces>
  );
}
