import { useTranslation } from 'react-i18next';
import type { FolderWire, SessionListItem } from '../../shared/records';
import { badgeIconFor, rootFolders } from '../data/folders';
import type { View } from '../data/views';
import { Icon } from '../ui/Icon';
import { Hint } from '../ui/Tooltip';
import { FolderBullet } from './FolderRow';
import { FoldersSection, type FoldersSectionProps } from './FoldersSection';
import { NavRow } from './NavRow';
import { useFolderCounts } from './useFolderCounts';

/** The sidebar's folders, and the favourites below them. */
export function FolderTree({
  collapsed,
  view,
  onOpenFavorites,
  ...props
}: Omit<FoldersSectionProps, 'openFolderId'> & {
  collapsed: boolean;
  view: View;
  onOpenFavorites: () => void;
}) {
  const { t } = useTranslation();
  const section = { ...props, openFolderId: view.kind === 'folder' ? view.id : null };
  return (
    <>
      {collapsed ? <CollapsedFoldersList {...section} /> : <FoldersSection {...section} />}
      <div className="nav-group">
        <NavRow
          icon="star"
          label={t('nav.favorites')}
          active={view.kind === 'folder' && view.favorites === true}
          collapsed={collapsed}
          onClick={onOpenFavorites}
        />
      </div>
    </>
  );
}

export function CollapsedFoldersList({
  folders,
  items,
  openFolderId,
  onSelectFolder,
}: {
  folders: FolderWire[];
  items: SessionListItem[];
  openFolderId: string | null;
  onSelectFolder: (folderId: string) => void;
}) {
  const counts = useFolderCounts(folders, items);
  return rootFolders(folders).map((folder) => (
    <Hint key={folder.id} text={`${folder.name} · ${counts.get(folder.id)}`} side="right">
      <button
        type="button"
        className="nav-row"
        aria-label={folder.name}
        aria-current={openFolderId === folder.id ? 'page' : undefined}
        onClick={() => onSelectFolder(folder.id)}
      >
        {folder.kind === 'manual' ? (
          <FolderBullet icon={badgeIconFor(folder, folder.space)} color={folder.bulletColor} />
        ) : (
          <Icon name="bookmark" />
        )}
      </button>
    </Hint>
  ));
}
