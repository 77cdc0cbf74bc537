import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire, SessionListItem } from '../../shared/records';
import type { Space } from '../../shared/session';
import { filterByFolder } from '../data/folders';
import type { View } from '../data/views';
import { Icon } from '../ui/Icon';
import { SearchResults } from './SearchResults';
import { SessionList } from './SessionList';
import { useSidebarSearch } from './useSidebarSearch';

/** The search box with what it finds; without a query the sessions of the selected folder, or all. */
export function SessionPane({
  items,
  folders,
  selectedFolderId,
  view,
  space,
  query,
  onQueryChange,
  onSelect,
}: {
  items: SessionListItem[];
  folders: FolderWire[];
  selectedFolderId: string | null;
  view: View;
  space: Space;
  query: string;
  onQueryChange: (query: string) => void;
  onSelect: (view: View) => void;
}) {
  const { t } = useTranslation();
  const wanted = query.trim();
  const results = useSidebarSearch(wanted, space);
  const shown = useMemo(() => {
    const selected = folders.find((folder) => folder.id === selectedFolderId);
    return selected ? filterByFolder(items, selected, folders) : items;
  }, [items, folders, selectedFolderId]);
  const currentId = view.kind === 'session' ? view.id : null;

  return (
    <div className="sidebar-bottom">
      <label className="sidebar-search">
        <Icon name="search" />
        <input
          type="search"
          placeholder={t('sidebar.searchPlaceholder')}
          aria-label={t('sidebar.searchPlaceholder')}
          value={query}
          onChange={(event) => onQueryChange(event.target.value)}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || !wanted) return;
            event.preventDefault();
            onSelect({ kind: 'search', initialQuery: wanted });
            onQueryChange('');
          }}
        />
      </label>
      {wanted ? (
        <SearchResults
          results={results}
          currentId={currentId}
          folders={folders}
          onSelect={onSelect}
        />
      ) : (
        <SessionList items={shown} currentId={currentId} folders={folders} onSelect={onSelect} />
      )}
    </div>
  );
}
