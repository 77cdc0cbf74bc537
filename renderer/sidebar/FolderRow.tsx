import { type DragEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire } from '../../shared/records';
import { FOLDER_DRAG_MIME, SESSION_DRAG_MIME } from '../data/dragTypes';
import { badgeIconFor } from '../data/folders';
import { FolderBullet } from '../parts/FolderBullet';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import styles from './FolderRow.module.css';

export interface FolderRowProps {
  folder: FolderWire;
  count: number;
  active: boolean;
  depth: number;
  /** The Tab key reaches this row; arrow keys lead to the others. */
  isTabStop: boolean;
  onFocus: () => void;
  onClick: () => void;
  expanded: boolean;
  /** Absent for a folder without others in it. */
  onToggleExpand?: () => void;
  onDelete: () => void;
  /** What only manual folders can do. */
  manual?: {
    onAddChild: () => void;
    onEdit: () => void;
    onDropSession: (sessionId: string) => void;
    onDropFolder: (folderId: string) => void;
  };
}

/** A folder of the tree with its tools. What is dragged onto a manual one goes into it. */
export function FolderRow({
  folder,
  count,
  active,
  depth,
  isTabStop,
  onFocus,
  onClick,
  expanded,
  onToggleExpand,
  onDelete,
  manual,
}: FolderRowProps) {
  const { t } = useTranslation();
  const [isDraggedOver, setIsDraggedOver] = useState(false);
  const tabIndex = isTabStop ? 0 : -1;

  // What is dragged can be read only once it is dropped; until then its type decides.
  const accepts = ({ dataTransfer: { types } }: DragEvent) =>
    manual && (types.includes(SESSION_DRAG_MIME) || types.includes(FOLDER_DRAG_MIME));

  const actions = [
    ...(manual
      ? ([
          ['plus', t('sidebar.addSubfolder'), manual.onAddChild],
          ['pen', t('common.rename'), manual.onEdit],
        ] as const)
      : []),
    ['trash', t('common.delete'), onDelete] as const,
  ];
  const toggleText = t(expanded ? 'sidebar.collapseFolder' : 'sidebar.expandFolder');

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a place to drop on; every control is inside
    <div
      className={cn(styles.row, depth > 0 && styles.nested)}
      data-folder={folder.id}
      data-drag-over={isDraggedOver || undefined}
      style={{ '--depth': depth, '--actions': actions.length }}
      onFocus={onFocus}
      draggable={manual !== undefined}
      onDragStart={(event) => {
        event.dataTransfer.setData(FOLDER_DRAG_MIME, folder.id);
        event.dataTransfer.effectAllowed = 'move';
      }}
      onDragEnter={(event) => {
        if (!accepts(event)) return;
        event.preventDefault();
        setIsDraggedOver(true);
      }}
      onDragOver={(event) => {
        if (!accepts(event)) return;
        event.preventDefault();
        event.dataTransfer.dropEffect = 'move';
      }}
      onDragLeave={(event) => {
        // From one part of the row to the next is not away.
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) {
          setIsDraggedOver(false);
        }
      }}
      onDrop={(event) => {
        setIsDraggedOver(false);
        if (!accepts(event)) return;
        event.preventDefault();
        const droppedFolder = event.dataTransfer.getData(FOLDER_DRAG_MIME);
        if (droppedFolder) manual?.onDropFolder(droppedFolder);
        else manual?.onDropSession(event.dataTransfer.getData(SESSION_DRAG_MIME));
      }}
    >
      <button
        type="button"
        className={cn('nav-row', styles.main)}
        tabIndex={tabIndex}
        aria-current={active ? 'page' : undefined}
        onClick={onClick}
      >
        {folder.kind === 'manual' ? (
          <FolderBullet icon={badgeIconFor(folder, folder.space)} color={folder.bulletColor} />
        ) : (
          <Icon name="bookmark" />
        )}
        <span>{folder.name}</span>
        <small>{count}</small>
      </button>
      <div className={styles.actions} data-titles="below">
        {actions.map(([name, text, action]) => (
          <button
            title={text}
            key={name}
            type="button"
            tabIndex={tabIndex}
            aria-label={text}
            onClick={action}
          >
            <Icon name={name} />
          </button>
        ))}
      </div>
      {onToggleExpand && (
        <button
          title={toggleText}
          type="button"
          className={styles.toggle}
          tabIndex={tabIndex}
          aria-expanded={expanded}
          aria-label={toggleText}
          onClick={onToggleExpand}
        >
          <Icon name={expanded ? 'chevron-down' : 'chevron-right'} />
        </button>
      )}
    </div>
  );
}
