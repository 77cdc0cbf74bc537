import {
  type Dispatch,
  type KeyboardEvent,
  memo,
  type ReactNode,
  type SetStateAction,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire, SessionListItem } from '../../shared/records';
import type { Space } from '../../shared/session';
import { invoke } from '../data/bridge';
import {
  badgeIconFor,
  childFolders,
  folderChainFor,
  type ManualFolder,
  pickNewFolderColor,
  rootFolders,
} from '../data/folders';
import { askToConfirm } from '../ui/ConfirmDialog';
import { rowAfterKey } from '../ui/rowKeys';
import { FolderEditDialog } from './FolderEditDialog';
import { FolderRow, type FolderRowProps } from './FolderRow';
import { NavRow } from './NavRow';
import { NewFolderForm } from './NewFolderForm';
import { useFolderCounts } from './useFolderCounts';

export interface FoldersSectionProps {
  /** Folders and sessions of the active space. */
  folders: FolderWire[];
  items: SessionListItem[];
  /** The one on screen; the tree is drawn again only when this changes, not with every view. */
  openFolderId: string | null;
  space: Space;
  onSelectFolder: (folderId: string) => void;
  creatingFolder: boolean;
  onStartCreate: () => void;
  onCancelCreate: () => void;
  onCreated: () => Promise<void>;
  /** Reads the folders again. */
  onMutated: () => Promise<void>;
  dragOverFolderId: string | null;
  onDragOverFolder: Dispatch<SetStateAction<string | null>>;
  onDropOnFolder: (folderId: string, sessionId: string) => void;
  onMoveFolder: (folderId: string, newParentId: string) => void;
}

/** The tree of folders, with all that can be done to them. */
export const FoldersSection = memo(function FoldersSection({
  folders,
  items,
  openFolderId,
  space,
  onSelectFolder,
  creatingFolder,
  onStartCreate,
  onCancelCreate,
  onCreated,
  onMutated,
  dragOverFolderId,
  onDragOverFolder,
  onDropOnFolder,
  onMoveFolder,
}: FoldersSectionProps) {
  const { t } = useTranslation();
  // Top-level folders begin open, deeper ones closed. These are the other way round.
  const [flipped, setFlipped] = useState<ReadonlySet<string>>(new Set());
  const [lastFocused, setLastFocused] = useState<string | null>(null);
  const [subfolderOf, setSubfolderOf] = useState<string | null>(null);
  const [edited, setEdited] = useState<ManualFolder | null>(null);
  const counts = useFolderCounts(folders, items);
  const newColor = pickNewFolderColor(folders);

  const roots = rootFolders(folders);
  const isExpanded = (id: string, depth: number) => (depth === 0) !== flipped.has(id);
  const isShown = (id: string) =>
    folderChainFor(id, folders)
      .slice(0, -1)
      .every((above, depth) => isExpanded(above.id, depth));
  const tabStop = folders.find(({ id }) => id === lastFocused && isShown(id))?.id ?? roots[0]?.id;

  const toggle = (id: string) => {
    const next = new Set(flipped);
    if (!next.delete(id)) next.add(id);
    setFlipped(next);
  };

  const remove = async (folder: FolderWire) => {
    if (!(await askToConfirm(t('sidebar.deleteFolderConfirm', { name: folder.name })))) return;
    try {
      await invoke('folders:delete', { folderId: folder.id });
    } catch {
      return; // the tree goes on showing it
    }
    await onMutated();
  };

  const manualProps = (folder: ManualFolder): Partial<FolderRowProps> => ({
    showBullet: true,
    badgeIcon: badgeIconFor(folder, space),
    currentColor: folder.bulletColor,
    folderId: folder.id,
    draggable: true,
    dragOver: dragOverFolderId === folder.id,
    onDragEnter: () => onDragOverFolder(folder.id),
    onDragLeave: () => onDragOverFolder((current) => (current === folder.id ? null : current)),
    onDrop: (sessionId) => onDropOnFolder(folder.id, sessionId),
    onFolderDrop: (draggedId) => onMoveFolder(draggedId, folder.id),
    onAddChild: () => setSubfolderOf(folder.id),
    onRename: () => setEdited(folder),
  });

  const branch = (folder: FolderWire, depth: number): ReactNode => {
    const children = childFolders(folder, folders);
    const expanded = isExpanded(folder.id, depth);
    return (
      <li key={folder.id}>
        <FolderRow
          label={folder.name}
          icon="bookmark"
          count={counts.get(folder.id) ?? 0}
          active={openFolderId === folder.id}
          depth={depth}
          isTabStop={folder.id === tabStop}
          onFocus={() => setLastFocused(folder.id)}
          expanded={expanded}
          onToggleExpand={children.length > 0 ? () => toggle(folder.id) : undefined}
          onClick={() => onSelectFolder(folder.id)}
          onDelete={() => void remove(folder)}
          {...(folder.kind === 'manual' && manualProps(folder))}
        />
        {expanded && children.length > 0 && (
          <ul>{children.map((child) => branch(child, depth + 1))}</ul>
        )}
        {subfolderOf === folder.id && (
          <div style={{ paddingLeft: 16 * (depth + 1) }}>
            <NewFolderForm
              parentId={folder.id}
              onlyManual
              defaultColor={newColor}
              onCancel={() => setSubfolderOf(null)}
              onCreated={async () => {
                setSubfolderOf(null);
                await onMutated();
              }}
            />
          </div>
        )}
      </li>
    );
  };

  return (
    <>
      <ul onKeyDown={moveByKey}>{roots.map((folder) => branch(folder, 0))}</ul>
      {creatingFolder ? (
        <NewFolderForm defaultColor={newColor} onCancel={onCancelCreate} onCreated={onCreated} />
      ) : (
        <NavRow icon="plus" label={t('sidebar.newFolder')} quiet onClick={onStartCreate} />
      )}
      {edited && (
        <FolderEditDialog
          folder={edited}
          onClose={() => setEdited(null)}
          onSaved={() => {
            setEdited(null);
            void onMutated();
          }}
        />
      )}
    </>
  );
});

/** From row to row, past the tools of each. */
function moveByKey(event: KeyboardEvent): void {
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('.folder-main')];
  const index = rows.findIndex((row) => row.parentElement?.contains(event.target as Node));
  const next = index < 0 ? null : rowAfterKey(event.key, index, rows.length);
  if (next === null) return;
  event.preventDefault();
  rows[next]?.focus();
}
