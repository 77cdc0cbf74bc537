import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire, SessionListItem } from '../../shared/records';
import type { Space } from '../../shared/session';
import type { TextKey } from '../../shared/translations';
import { badgeIconFor, childFolders, filterByFolder, isOrganized } from '../data/folders';
import { useNavigate, usePlace } from '../data/navigation';
import { useLoadedSessionItems } from '../data/sessionItems';
import { useSpaceFolders } from '../data/useFolders';
import { FolderBullet } from '../parts/FolderBullet';
import { Button } from '../ui/Button';
import { Empty } from '../ui/messages';
import { SessionIndex } from './SessionIndex';

interface Scope {
  /** None for the pages about a whole space. */
  folder: FolderWire | null;
  favorites: boolean;
  inbox: boolean;
  root: boolean;
}

/** The sessions of a folder, of the inbox, of the favourites or of the whole space. */
export function FolderBrowser({
  folderId,
  favorites,
  inbox,
  root,
}: Omit<Scope, 'folder'> & { folderId: string | null }) {
  const { t } = useTranslation();
  const { space } = usePlace();
  const { openSession, openFolder, startRecording } = useNavigate();
  const allFolders = useSpaceFolders();
  const folder = allFolders.find(({ id }) => id === folderId) ?? null;
  const scope = { folder, favorites, inbox, root };
  const all = useLoadedSessionItems();
  const items = useMemo(
    () =>
      all &&
      sessionsIn(
        { folder, favorites, inbox, root },
        all.filter((item) => item.session.space === space),
        allFolders,
      ),
    [all, space, folder, favorites, inbox, root, allFolders],
  );
  const subfolders = folder ? childFolders(folder, allFolders) : [];

  return (
    <div className="page">
      <h1>{folder?.name ?? t(titleKey(scope, space))}</h1>
      {items && items.length > 0 && (
        <p className="dateline">{t('folder.sessionCount', { count: items.length })}</p>
      )}
      {subfolders.length > 0 && (
        <div className="subfolders">
          {subfolders.map((child) => (
            <Button key={child.id} variant="neutral" size="sm" onClick={() => openFolder(child.id)}>
              <FolderBullet icon={badgeIconFor(child, space)} color={child.bulletColor} />
              {child.name}
            </Button>
          ))}
        </div>
      )}
      {items?.length === 0 && (
        <div className="page-empty">
          <Empty text={t(emptyKey(scope))}>
            {!inbox && !favorites && (
              <Button variant="secondary" size="sm" onClick={startRecording}>
                {t('nav.newRecording')}
              </Button>
            )}
          </Empty>
        </div>
      )}
      {items && items.length > 0 && (
        <SessionIndex
          items={items}
          folders={allFolders}
          currentFolderId={folder?.id}
          onOpenSession={openSession}
        />
      )}
    </div>
  );
}

function sessionsIn(
  { folder, favorites, inbox }: Scope,
  items: SessionListItem[],
  folders: FolderWire[],
): SessionListItem[] {
  if (folder) return filterByFolder(items, folder, folders);
  if (favorites) return items.filter((item) => item.session.favorite);
  if (inbox) return items.filter((item) => !isOrganized(item, folders));
  return items;
}

function titleKey({ favorites, inbox, root }: Scope, space: Space): TextKey {
  if (root) return `space.${space}`;
  if (inbox) return 'nav.inbox';
  return favorites ? 'nav.favorites' : 'nav.allSessions';
}

function emptyKey({ folder, favorites, inbox }: Scope): TextKey {
  if (folder) return 'folder.empty.folder';
  if (inbox) return 'folder.empty.inbox';
  return favorites ? 'folder.empty.favorites' : 'sidebar.noSessions';
}
