import type { FolderWire, SessionListItem } from '../../shared/records';
import { badgeIconFor, rootFolders } from '../data/folders';
import { useNavigate } from '../data/navigation';
import { FolderBullet } from '../parts/FolderBullet';
import { Icon } from '../ui/Icon';
import { useFolderCounts } from './useFolderCounts';

/** The top-level folders as icons alone. */
export function CollapsedFoldersList({
  folders,
  items,
  openFolderId,
}: {
  folders: FolderWire[];
  items: SessionListItem[];
  openFolderId: string | null;
}) {
  const { openFolder } = useNavigate();
  const counts = useFolderCounts(folders, items);
  return rootFolders(folders).map((folder) => (
    <button
      title={`${folder.name} · ${counts.get(folder.id)}`}
      key={folder.id}
      type="button"
      className="nav-row"
      aria-label={folder.name}
      aria-current={openFolderId === folder.id ? 'page' : undefined}
      onClick={() => openFolder(folder.id)}
    >
      {folder.kind === 'manual' ? (
        <FolderBullet icon={badgeIconFor(folder, folder.space)} color={folder.bulletColor} />
      ) : (
        <Icon name="bookmark" />
      )}
    </button>
  ));
}
