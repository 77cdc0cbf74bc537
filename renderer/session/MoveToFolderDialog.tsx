import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Space } from '../../shared/session';
import { invoke } from '../data/bridge';
import { badgeIconFor, folderChainFor, type ManualFolder, manualFolders } from '../data/folders';
import { withoutSign } from '../data/format';
import { sessionsBus } from '../data/sessionsBus';
import { useFolders } from '../data/useFolders';
import { FailureLine } from '../parts/FailureLine';
import { FolderBullet } from '../parts/FolderBullet';
import { Button } from '../ui/Button';
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '../ui/Dialog';
import styles from './dialogs.module.css';

/** Files a session in one of the folders of its space, or takes it out. */
export function MoveToFolderDialog({
  open,
  onOpenChange,
  sessionId,
  space,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  sessionId: string;
  space: Space;
}) {
  const { t } = useTranslation();
  const all = useFolders().folders;
  const folders = all && manualFolders(all).filter((folder) => folder.space === space);
  const current = folders?.find((folder) => folder.sessionIds.includes(sessionId));

  const [failure, setFailure] = useState<unknown>(null);

  const close = () => {
    setFailure(null);
    onOpenChange(false);
  };
  const choose = (request: Promise<unknown> | undefined) => {
    setFailure(null);
    Promise.resolve(request).then(() => {
      close();
      sessionsBus.emit(sessionId);
    }, setFailure);
  };

  return (
    // Empty at first, it would have nothing to give the focus to.
    <Dialog open={open && folders !== null} onOpenChange={close}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{t('session.folder.changeFolder')}</DialogTitle>
        </DialogHeader>
        {folders?.length === 0 && (
          <p className={styles.none}>
            <span className="sentence">{t('session.folder.noManualFolders')}</span>
          </p>
        )}
        <ul className={styles.folders}>
          {withPaths(folders ?? []).map(({ folder, path }) => (
            <li key={folder.id}>
              <button
                type="button"
                className="nav-row"
                aria-current={folder === current || undefined}
                title={path}
                onClick={() =>
                  choose(
                    folder === current
                      ? undefined
                      : invoke('folders:addSession', { folderId: folder.id, sessionId }),
                  )
                }
              >
                <FolderBullet icon={badgeIconFor(folder, space)} color={folder.bulletColor} />
                <span>{path}</span>
                {folder === current && <small>{t('session.folder.current')}</small>}
              </button>
            </li>
          ))}
        </ul>
        {Boolean(failure) && <FailureLine of={failure} />}
        {current && (
          <DialogFooter>
            <Button
              variant="ghost"
              onClick={() =>
                choose(invoke('folders:removeSession', { folderId: current.id, sessionId }))
              }
            >
              {withoutSign(t('session.folder.removeFromFolder'))}
            </Button>
          </DialogFooter>
        )}
      </DialogContent>
    </Dialog>
  );
}

/** Each with the names of the folders that lead to it, in the order of these paths. */
function withPaths(folders: ManualFolder[]): { folder: ManualFolder; path: string }[] {
  return folders
    .map((folder) => ({
      folder,
      path: folderChainFor(folder.id, folders)
        .map(({ name }) => name)
        .join(' › '),
    }))
    .sort((a, b) => a.path.localeCompare(b.path));
}
