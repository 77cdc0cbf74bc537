import { useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire, SessionListItem } from '../../shared/records';
import { badgeIconFor, filterByFolder } from '../data/folders';
import { useNavigate, usePlace } from '../data/navigation';
import { FolderBullet } from '../parts/FolderBullet';
import { useSearch } from '../search/useSearch';
import { Button } from '../ui/Button';
import { SearchInput } from '../ui/fields';
import { Icon } from '../ui/Icon';
import { SearchResults } from './SearchResults';
import { SessionList } from './SessionList';
import styles from './SessionPane.module.css';

/** The search box with what it finds; without a query the sessions of the selected folder, or all. */
export function SessionPane({
  items,
  folders,
}: {
  items: SessionListItem[];
  folders: FolderWire[];
}) {
  const { t } = useTranslation();
  const { view, space, selectedFolderId } = usePlace();
  const { open, selectFolder } = useNavigate();
  const search = useRef<HTMLInputElement>(null);
  const [query, setQuery] = useState('');
  const wanted = query.trim();
  const found = useSearch({ query: wanted, space });
  const selected = folders.find((folder) => folder.id === selectedFolderId);
  const shown = useMemo(
    () => (selected ? filterByFolder(items, selected, folders) : items),
    [items, folders, selected],
  );
  const list = { folders, currentId: view.kind === 'session' ? view.id : null };

  return (
    <div className={styles.pane}>
      <SearchInput
        className={styles.search}
        label={t('sidebar.searchPlaceholder')}
        ref={search}
        value={query}
        onChange={(event) => setQuery(event.target.value)}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || !wanted) return;
          event.preventDefault();
          open({ kind: 'search', initialQuery: wanted });
          setQuery('');
        }}
      />
      {wanted ? (
        <SearchResults {...found} {...list} />
      ) : (
        <>
          {selected && (
            <Scope
              folder={selected}
              onLeave={() => {
                selectFolder(null);
                search.current?.focus();
              }}
            />
          )}
          <SessionList items={shown} {...list} />
        </>
      )}
    </div>
  );
}

/** Says that the list is narrowed to a folder, and leads back to all sessions. */
function Scope({ folder, onLeave }: { folder: FolderWire; onLeave: () => void }) {
  const { t } = useTranslation();
  return (
    <p className={styles.scope}>
      {folder.kind === 'manual' ? (
        <FolderBullet icon={badgeIconFor(folder, folder.space)} color={folder.bulletColor} />
      ) : (
        <Icon name="bookmark" />
      )}
      <span>{folder.name}</span>
      <Button
        title={t('folder.concepts.showAll')}
        variant="ghost"
        size="icon-xs"
        aria-label={t('folder.concepts.showAll')}
        onClick={onLeave}
      >
        <Icon name="x" />
      </Button>
    </p>
  );
}
