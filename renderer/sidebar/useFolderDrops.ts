import { useMemo, useState } from 'react';
import type { FolderWire } from '../../shared/records';
import { invoke } from '../data/bridge';
import { canMoveUnder } from '../data/folders';
import { sessionsBus } from '../data/sessionsBus';
import { useFolders } from '../data/useFolders';
import type { LensMismatch } from './FolderLensReconcileDialog';

/**
 * What happens when a session or a folder is dropped on a folder of the sidebar. `attempt` tells
 * whether the change was made, and shows why not.
 */
export function useFolderDrops(
  folders: FolderWire[],
  attempt: (change: () => Promise<unknown>) => Promise<boolean>,
) {
  const { refreshFolders } = useFolders();
  const [mismatch, setMismatch] = useState<LensMismatch | null>(null);

  const drops = useMemo(
    () => ({
      async dropSessionOnFolder(folderId: string, sessionId: string) {
        const currentLensId = await primaryLensOf(sessionId);
        if (!(await attempt(() => invoke('folders:addSession', { folderId, sessionId })))) return;
        sessionsBus.emit(sessionId); // the folders are read again too
        const folderLensId = await folderLensOf(sessionId);
        if (!folderLensId || folderLensId === currentLensId) return;
        const folderName = folders.find((folder) => folder.id === folderId)?.name ?? '';
        setMismatch({ sessionId, folderName, currentLensId, folderLensId });
      },

      async moveFolderUnder(folderId: string, newParentId: string) {
        if (!canMoveUnder(folderId, newParentId, folders)) return;
        const move = () => invoke('folders:move', { folderId, parentId: newParentId });
        if (await attempt(move)) void refreshFolders();
      },
    }),
    [folders, refreshFolders, attempt],
  );

  return {
    ...drops,
    mismatch,
    /** What was put away may still be at work when another drop has raised the next question. */
    closeMismatch: (closed: LensMismatch) =>
      setMismatch((shown) => (shown === closed ? null : shown)),
  };
}

async function primaryLensOf(sessionId: string): Promise<string> {
  try {
    const { extractions } = await invoke('extractions:list', { sessionId });
    return extractions.find((reading) => reading.id === 'primary')?.lensId ?? 'meetings';
  } catch {
    return 'meetings';
  }
}

async function folderLensOf(sessionId: string): Promise<string | null> {
  try {
    return (await invoke('folders:lensConfig', { sessionId })).defaultLensId;
  } catch {
    return null;
  }
}
