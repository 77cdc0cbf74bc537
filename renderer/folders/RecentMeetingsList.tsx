import { useVirtualizer } from '@tanstack/react-virtual';
import { memo, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire, SessionListItem } from '../../shared/records';
import { bulletColorFor, type Crumb } from '../data/folders';
import { formatRelative } from '../data/format';
import { useClicks } from '../ui/clicks';
import { Icon } from '../ui/Icon';
import type { Layout } from './dateFilter';
import styles from './Overview.module.css';
import { overviewRows, placeBelow } from './overviewRows';

const ROW_PX = 34;
const CRUMBS_PX = 18;

/** Only the rows in sight are there, however many sessions a folder has. */
export const RecentMeetingsList = memo(function RecentMeetingsList({
  items,
  layout,
  allFolders,
  currentFolderId,
  selectedId,
  onSelectSession,
  onOpenSession,
  onOpenFolder,
}: {
  items: SessionListItem[];
  layout: Layout;
  allFolders: FolderWire[];
  currentFolderId: string | null;
  selectedId: string | null;
  onSelectSession: (sessionId: string) => void;
  onOpenSession: (sessionId: string) => void;
  onOpenFolder?: (folderId: string) => void;
}) {
  const { t } = useTranslation();
  const rows = useMemo(
    () => overviewRows(items, layout, allFolders, currentFolderId),
    [items, layout, allFolders, currentFolderId],
  );
  const scroller = useRef<HTMLDivElement>(null);
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => (layout === 'flat' && allFolders.length > 0 ? ROW_PX + CRUMBS_PX : ROW_PX),
    overscan: 10,
  });
  return (
    <div ref={scroller} className={styles.list}>
      <ul style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ index, key, start }) => {
          const row = rows[index];
          if (!row) return null;
          return (
            <li
              key={key}
              ref={list.measureElement}
              data-index={index}
              style={{ transform: `translateY(${start}px)`, '--depth': row.depth }}
            >
              {row.kind === 'folder' ? (
                <button
                  type="button"
                  className={styles.branch}
                  title={t('workspace.openNamed', { name: row.name })}
                  onClick={() => onOpenFolder?.(row.id)}
                >
                  <Icon name="folder" />
                  {row.name} <small>{row.count}</small>
                </button>
              ) : (
                <MeetingRow
                  item={row.item}
                  crumbs={
                    layout === 'flat'
                      ? placeBelow(row.item.session.id, allFolders, currentFolderId)
                      : []
                  }
                  isActive={row.item.session.id === selectedId}
                  bulletColor={bulletColorFor(row.item.session.id, allFolders)}
                  {...{ onSelectSession, onOpenSession, onOpenFolder }}
                />
              )}
            </li>
          );
        })}
      </ul>
    </div>
  );
});

function MeetingRow({
  item: { session },
  crumbs,
  isActive,
  bulletColor,
  onSelectSession,
  onOpenSession,
  onOpenFolder,
}: {
  item: SessionListItem;
  crumbs: Crumb[];
  isActive: boolean;
  bulletColor: string | undefined;
  onSelectSession: (sessionId: string) => void;
  onOpenSession: (sessionId: string) => void;
  onOpenFolder?: (folderId: string) => void;
}) {
  const { t } = useTranslation();
  const { clicks } = useClicks(
    () => onSelectSession(session.id),
    () => onOpenSession(session.id),
  );
  return (
    <div className={styles.meeting} aria-current={isActive || undefined}>
      <button
        type="button"
        className={styles.dot}
        style={{ '--bullet': bulletColor }}
        title={t('workspace.openMeeting')}
        aria-label={`${t('workspace.openMeeting')}: ${session.title}`}
        onClick={() => onOpenSession(session.id)}
      />
      <button
        type="button"
        className={styles.title}
        title={t('workspace.clickToPreview')}
        {...clicks}
      >
        {session.title}
      </button>
      <time dateTime={session.startedAt}>{formatRelative(session.startedAt)}</time>
      {crumbs.length > 0 && (
        <span className={styles.crumbs}>
          {crumbs.map(({ id, name }) => (
            <button
              type="button"
              key={id}
              title={t('workspace.openNamed', { name })}
              onClick={() => onOpenFolder?.(id)}
            >
              <Icon name="folder" />
              <span>{name}</span>
            </button>
          ))}
        </span>
      )}
    </div>
  );
}
