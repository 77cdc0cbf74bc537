import { useMemo, useState } from 'react';
import type { FolderWire } from '../../shared/records';
import { invoke } from '../data/bridge';
import { collectFolderDescendantIds, manualFolders } from '../data/folders';
import { sessionsBus } from '../data/sessionsBus';
import type { LensMismatch } from './FolderLensReconcileDialog';

/** What happens when a session or a folder is dropped on a folder of the sidebar. */
export function useFolderDrops(folders: FolderWire[], onFoldersChanged: () => Promise<void>) {
  const [dragOverFolderId, setDragOverFolderId] = useState<string | null>(null);
  const [mismatch, setMismatch] = useState<LensMismatch | null>(null);

  const drops = useMemo(
    () => ({
      async dropSessionOnFolder(folderId: string, sessionId: string) {
        setDragOverFolderId(null);
        const currentLensId = await primaryLensOf(sessionId);
        try {
          await invoke('folders:addSession', { folderId, sessionId });
        } catch {
          return; // the session stays where it was, and is still shown there
        }
        sessionsBus.emit(); // the folders are read again too
        const folderLensId = await folderLensOf(sessionId);
        if (!folderLensId || folderLensId === currentLensId) return;
        const folderName = folders.find((folder) => folder.id === folderId)?.name ?? '';
        setMismatch({ sessionId, folderName, currentLensId, folderLensId });
      },

      async moveFolderUnder(folderId: string, newParentId: string | null) {
        setDragOverFolderId(null);
        if (!canMoveUnder(folderId, newParentId, folders)) return;
        try {
          await invoke('folders:move', { folderId, parentId: newParentId });
        } catch {
          return;
        }
        void onFoldersChanged();
      },
    }),
    [folders, onFoldersChanged],
  );

  return {
    ...drops,
    dragOverFolderId,
    setDragOverFolderId,
    mismatch,
    /** What was put away may still be at work when another drop has raised the next question. */
    closeMismatch: (closed: LensMismatch) =>
      setMismatch((shown) => (shown === closed ? null : shown)),
  };
}

/** A folder never goes into itself or below itself, and only manual folders hold others. */
export function canMoveUnder(
  folderId: string,
  newParentId: string | null,
  folders: FolderWire[],
): boolean {
  const manual = manualFolders(folders);
  const moved = manual.find((folder) => folder.id === folderId);
  if (!moved || folderId === newParentId || moved.parentId === newParentId) return false;
  if (newParentId === null) return true;
  return (
    manual.some((folder) => folder.id === newParentId) &&
    !collectFolderDescendantIds(folders, folderId).has(newParentId)
  );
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
