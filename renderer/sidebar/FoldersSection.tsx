import {
  type KeyboardEvent,
  memo,
  type ReactNode,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire, SessionListItem } from '../../shared/records';
import type { Space } from '../../shared/session';
import { invoke } from '../data/bridge';
import { askToDelete } from '../data/confirmations';
import {
  childFolders,
  folderChainFor,
  type ManualFolder,
  pickNewFolderColor,
  rootFolders,
} from '../data/folders';
import { useNavigate } from '../data/navigation';
import { useFolders } from '../data/useFolders';
import { FailureLine } from '../parts/FailureLine';
import { lazily } from '../ui/lazily';
import { rowAfterKey } from '../ui/rowKeys';
import { FolderLensReconcileDialog } from './FolderLensReconcileDialog';
import { FolderRow } from './FolderRow';
import { NavRow } from './NavRow';
import { NewFolderForm } from './NewFolderForm';
import { useFolderCounts } from './useFolderCounts';
import { useFolderDrops } from './useFolderDrops';

const FolderEditDialog = lazily(async () => (await import('./FolderEditDialog')).FolderEditDialog);

/** The tree of folders, with all that can be done to them. */
export const FoldersSection = memo(function FoldersSection({
  folders,
  items,
  openFolderId,
  space,
}: {
  /** Folders and sessions of the active space. */
  folders: FolderWire[];
  items: SessionListItem[];
  /** The one on screen; the tree is drawn again only when this changes, not with every view. */
  openFolderId: string | null;
  space: Space;
}) {
  const { t } = useTranslation();
  const { openFolder } = useNavigate();
  const { refreshFolders } = useFolders();
  // Top-level folders begin open, deeper ones closed. These are the other way round.
  const [flipped, setFlipped] = useState<ReadonlySet<string>>(new Set());
  const [lastFocused, setLastFocused] = useState<string | null>(null);
  /** Where a new folder is being named: in which folder, or null at the top. */
  const [creatingIn, setCreatingIn] = useState<string | null | undefined>(undefined);
  const [edited, setEdited] = useState<ManualFolder | null>(null);
  const [failure, setFailure] = useState<unknown>(null);
  /** Until a change is made, the tree goes on showing what was there before. */
  const attempt = useCallback(async (change: () => Promise<unknown>): Promise<boolean> => {
    setFailure(null);
    try {
      await change();
      return true;
    } catch (error) {
      setFailure(error);
      return false;
    }
  }, []);
  const { mismatch, closeMismatch, ...drops } = useFolderDrops(folders, attempt);
  const counts = useFolderCounts(folders, items);
  const { tree, newFolder, focusRow } = useRowFocus(folders, creatingIn);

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
    if (!(await askToDelete(t('sidebar.deleteFolderConfirm', { name: folder.name })))) return;
    if (!(await attempt(() => invoke('folders:delete', { folderId: folder.id })))) return;
    focusRow(...neighboursOf(folder.id, tree.current));
    await refreshFolders();
  };

  const form = (parent: FolderWire | null, depth: number) => (
    <NewFolderForm
      parentId={parent?.id ?? null}
      space={space}
      color={pickNewFolderColor(folders)}
      onCancel={() => {
        focusRow(parent?.id ?? '');
        setCreatingIn(undefined);
      }}
      onCreated={async (id) => {
        if (parent && !isExpanded(parent.id, depth)) toggle(parent.id);
        focusRow(id);
        await refreshFolders();
        setCreatingIn(undefined);
      }}
    />
  );

  const branch = (folder: FolderWire, depth: number): ReactNode => {
    const children = childFolders(folder, folders);
    const expanded = isExpanded(folder.id, depth);
    return (
      <li key={folder.id}>
        <FolderRow
          folder={folder}
          count={counts.get(folder.id) ?? 0}
          active={openFolderId === folder.id}
          depth={depth}
          isTabStop={folder.id === tabStop}
          onFocus={() => setLastFocused(folder.id)}
          onClick={() => openFolder(folder.id)}
          expanded={expanded}
          onToggleExpand={children.length > 0 ? () => toggle(folder.id) : undefined}
          onDelete={() => void remove(folder)}
          manual={
            folder.kind === 'manual'
              ? {
                  onAddChild: () => setCreatingIn(folder.id),
                  onEdit: () => setEdited(folder),
                  onDropSession: (id) => void drops.dropSessionOnFolder(folder.id, id),
                  onDropFolder: (id) => void drops.moveFolderUnder(id, folder.id),
                }
              : undefined
          }
        />
        {expanded && children.length > 0 && (
          <ul>{children.map((child) => branch(child, depth + 1))}</ul>
        )}
        {creatingIn === folder.id && (
          <div style={{ paddingLeft: `${depth + 1}rem` }}>{form(folder, depth)}</div>
        )}
      </li>
    );
  };

  return (
    <>
      <ul aria-label={t('sidebar.folders')} ref={tree} onKeyDown={moveByKey}>
        {roots.map((folder) => branch(folder, 0))}
      </ul>
      {Boolean(failure) && <FailureLine of={failure} />}
      {creatingIn === null ? (
        form(null, 0)
      ) : (
        <NavRow
          icon="plus"
          label={t('sidebar.newFolder')}
          quiet
          ref={newFolder}
          onClick={() => setCreatingIn(null)}
        />
      )}
      {edited && (
        <FolderEditDialog
          folder={edited}
          onClose={() => setEdited(null)}
          onSaved={() => {
            setEdited(null);
            void refreshFolders();
          }}
        />
      )}
      {mismatch && (
        <FolderLensReconcileDialog state={mismatch} onClose={() => closeMismatch(mismatch)} />
      )}
    </>
  );
});

/** A row that comes or goes takes the keyboard's focus along, or hands it to a neighbour. */
function useRowFocus(folders: FolderWire[], creatingIn: string | null | undefined) {
  const tree = useRef<HTMLUListElement>(null);
  const newFolder = useRef<HTMLButtonElement>(null);
  const wanted = useRef<string[] | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: they decide which rows are there
  useEffect(() => {
    if (!wanted.current) return;
    const rows = wanted.current.flatMap((id) => mainOf(tree.current, id) ?? []);
    const next = rows[0] ?? newFolder.current;
    if (!next) return; // it comes with the next answer
    wanted.current = null;
    next.focus();
  }, [folders, creatingIn]);
  return {
    tree,
    newFolder,
    /** With the next change of the tree: the first of these that is there, else "New folder". */
    focusRow: (...ids: string[]) => {
      wanted.current = ids;
    },
  };
}

function mainOf(tree: HTMLElement | null, folderId: string): HTMLElement | undefined {
  return rowsOf(tree).find((row) => row.parentElement?.dataset.folder === folderId);
}

function rowsOf(tree: HTMLElement | null): HTMLElement[] {
  return [...(tree?.querySelectorAll<HTMLElement>('[data-folder] > :first-child') ?? [])];
}

/** The folders below it in the tree, then those above, each from the nearest. */
function neighboursOf(folderId: string, tree: HTMLElement | null): string[] {
  const ids = rowsOf(tree).map((row) => row.parentElement?.dataset.folder ?? '');
  const place = ids.indexOf(folderId);
  return [...ids.slice(place + 1), ...ids.slice(0, place).reverse()];
}

/** From row to row, past the tools of each. */
function moveByKey(event: KeyboardEvent<HTMLElement>): void {
  const rows = rowsOf(event.currentTarget);
  const index = rows.findIndex((row) => row.parentElement?.contains(event.target as Node));
  const next = index < 0 ? null : rowAfterKey(event.key, index, rows.length);
  if (next === null) return;
  event.preventDefault();
  rows[next]?.focus();
}
