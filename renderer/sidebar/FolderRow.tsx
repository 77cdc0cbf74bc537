import type { DragEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { FOLDER_DRAG_MIME, SESSION_DRAG_MIME } from '../data/dragTypes';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';

export interface FolderRowProps {
  label: string;
  /** Shown when there is no bullet. */
  icon?: IconName;
  showBullet?: boolean;
  badgeIcon?: IconName;
  currentColor?: string;
  count: number;
  active: boolean;
  /** Something that can be dropped here is over the row. */
  dragOver?: boolean;
  depth?: number;
  /** The Tab key reaches this row; arrow keys lead to the others. */
  isTabStop?: boolean;
  onFocus?: () => void;
  expanded?: boolean;
  onToggleExpand?: () => void;
  onClick: () => void;
  onDragEnter?: () => void;
  onDragLeave?: () => void;
  onDrop?: (sessionId: string) => void;
  onFolderDrop?: (folderId: string) => void;
  folderId?: string;
  draggable?: boolean;
  onAddChild?: () => void;
  onRename?: () => void;
  onDelete?: () => void;
}

export function FolderRow({
  label,
  icon = 'folder',
  showBullet = false,
  badgeIcon = 'folder',
  currentColor,
  count,
  active,
  dragOver = false,
  depth = 0,
  isTabStop = true,
  onFocus,
  expanded = false,
  onToggleExpand,
  onClick,
  onDragEnter,
  onDragLeave,
  onDrop,
  onFolderDrop,
  folderId,
  draggable = false,
  onAddChild,
  onRename,
  onDelete,
}: FolderRowProps) {
  const { t } = useTranslation();
  const tabIndex = isTabStop ? 0 : -1;

  // What is dragged can be read only once it is dropped; until then its type decides.
  const accepts = ({ dataTransfer: { types } }: DragEvent) =>
    (!!onDrop && types.includes(SESSION_DRAG_MIME)) ||
    (!!onFolderDrop && types.includes(FOLDER_DRAG_MIME));

  const actions = (
    [
      ['plus', t('sidebar.addSubfolder'), onAddChild],
      ['pen', t('common.rename'), onRename],
      ['trash', t('common.delete'), onDelete],
    ] as const
  ).filter(([, , action]) => action);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a place to drop on; every control is inside
    <div
      className="folder-row"
      data-drag-over={dragOver || undefined}
      style={{ '--depth': depth, '--actions': actions.length }}
      onFocus={onFocus}
      draggable={draggable && !!folderId}
      onDragStart={(event) => {
        if (!folderId) return;
        event.dataTransfer.setData(FOLDER_DRAG_MIME, folderId);
        event.dataTransfer.effectAllowed = 'move';
      }}
      onDragEnter={(event) => {
        if (!accepts(event)) return;
        event.preventDefault();
        onDragEnter?.();
      }}
      onDragOver={(event) => {
        if (!accepts(event)) return;
        event.preventDefault();
        event.dataTransfer.dropEffect = 'move';
      }}
      onDragLeave={(event) => {
        // From one part of the row to the next is not away.
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) onDragLeave?.();
      }}
      onDrop={(event) => {
        const droppedFolder = event.dataTransfer.getData(FOLDER_DRAG_MIME);
        const droppedSession = event.dataTransfer.getData(SESSION_DRAG_MIME);
        if (onFolderDrop && droppedFolder) {
          event.preventDefault();
          onFolderDrop(droppedFolder);
        } else if (onDrop && droppedSession) {
          event.preventDefault();
          onDrop(droppedSession);
        }
      }}
    >
      <button
        type="button"
        className="folder-main"
        tabIndex={tabIndex}
        aria-current={active ? 'page' : undefined}
        title={`${label} · ${count}`}
        onClick={onClick}
      >
        {showBullet ? <FolderBullet icon={badgeIcon} color={currentColor} /> : <Icon name={icon} />}
        <span>{label}</span>
        <small>{count}</small>
      </button>
      {actions.length > 0 && (
        <div className="folder-actions">
          {actions.map(([name, text, action]) => (
            <button
              type="button"
              key={name}
              tabIndex={tabIndex}
              title={text}
              aria-label={text}
              onClick={action}
            >
              <Icon name={name} />
            </button>
          ))}
        </div>
      )}
      {onToggleExpand && (
        <button
          type="button"
          className="folder-toggle"
          tabIndex={tabIndex}
          aria-expanded={expanded}
          title={t(expanded ? 'sidebar.collapseFolder' : 'sidebar.expandFolder')}
          aria-label={t(expanded ? 'sidebar.collapseFolder' : 'sidebar.expandFolder')}
          onClick={onToggleExpand}
        >
          <Icon name={expanded ? 'chevron-down' : 'chevron-right'} />
        </button>
      )}
    </div>
  );
}

/** A disc in the folder's colour, or in the accent colour when it has none. */
export function FolderBullet({ icon, color }: { icon: IconName; color?: string }) {
  return (
    <span className="bullet" style={{ '--bullet': color }}>
      <Icon name={icon} />
    </span>
  );
}
