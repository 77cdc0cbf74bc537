import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual';
import { type KeyboardEvent, memo, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire, SessionListItem } from '../../shared/records';
import { SESSION_DRAG_MIME } from '../data/dragTypes';
import { bulletColorFor } from '../data/folders';
import { formatDateTime } from '../data/format';
import { useNavigate } from '../data/navigation';
import { cn } from '../ui/cn';
import { rowAfterKey } from '../ui/rowKeys';
import styles from './SessionPane.module.css';
import scrollers from './Sidebar.module.css';

/** Every row has a line for the title and one for the date. */
const ROW_HEIGHT = 46;

const TAGS_SHOWN = 2;

/** The sidebar's sessions. Only the rows in sight exist, and arrow keys move between them. */
export const SessionList = memo(function SessionList({
  items,
  currentId,
  folders,
}: {
  items: SessionListItem[];
  currentId: string | null;
  folders: FolderWire[];
}) {
  const { t } = useTranslation();
  const scroller = useRef<HTMLDivElement>(null);
  // The one row that the Tab key reaches.
  const [tabStop, setTabStop] = useState(0);
  const tabIndex = Math.min(tabStop, items.length - 1);

  const rows = useVirtualizer({
    count: items.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_HEIGHT,
    getItemKey: (index) => items[index]?.session.id ?? index,
    overscan: 8,
    // The list fades away at its end.
    scrollPaddingEnd: 16,
    // The Tab stop stays, or the focus would be lost by scrolling.
    rangeExtractor: (range) =>
      [...new Set([...defaultRangeExtractor(range), tabIndex])].sort((a, b) => a - b),
  });

  // Whatever opened a session, its row comes into sight; then the list stays where the user leaves it.
  const shownId = useRef<string | null>(null);
  useEffect(() => {
    if (shownId.current === currentId) return;
    const index = items.findIndex(({ session }) => session.id === currentId);
    if (index < 0) return;
    shownId.current = currentId;
    rows.scrollToIndex(index);
  }, [rows, items, currentId]);

  const movedByKey = useRef(false);
  useEffect(() => {
    if (!movedByKey.current) return;
    movedByKey.current = false;
    scroller.current?.querySelector<HTMLElement>(`[data-index="${tabIndex}"]`)?.focus();
  }, [tabIndex]);

  const moveByKey = (event: KeyboardEvent) => {
    const next = rowAfterKey(event.key, tabIndex, items.length);
    if (next === null) return;
    event.preventDefault();
    movedByKey.current = next !== tabIndex;
    rows.scrollToIndex(next);
    setTabStop(next);
  };

  if (items.length === 0) return <p className={styles.empty}>{t('sidebar.noSessions')}</p>;
  return (
    <div className={cn(scrollers.scroller, styles.rows)} ref={scroller}>
      <ul
        className={styles.list}
        aria-label={t('sidebar.sessionsLabel')}
        style={{ height: rows.getTotalSize() }}
        onKeyDown={moveByKey}
      >
        {rows.getVirtualItems().map(({ index, key, start }) => {
          const item = items[index];
          return (
            item && (
              <li key={key} style={{ transform: `translateY(${start}px)` }}>
                <SessionRow
                  item={item}
                  index={index}
                  isTabStop={index === tabIndex}
                  isCurrent={item.session.id === currentId}
                  bullet={bulletColorFor(item.session.id, folders)}
                  onFocus={setTabStop}
                />
              </li>
            )
          );
        })}
      </ul>
    </div>
  );
});

const SessionRow = memo(function SessionRow({
  item: { session },
  index,
  isTabStop,
  isCurrent,
  bullet,
  onFocus,
}: {
  item: SessionListItem;
  index: number;
  isTabStop: boolean;
  isCurrent: boolean;
  bullet: string | undefined;
  onFocus: (index: number) => void;
}) {
  const { t } = useTranslation();
  const { openSession } = useNavigate();
  const [dragged, setDragged] = useState(false);
  const tags = session.tags ?? [];
  const moreTags = tags.slice(TAGS_SHOWN);
  return (
    <button
      title={`${session.title}\n${t('sidebar.dragToFolderHint')}`}
      type="button"
      className={styles.row}
      data-index={index}
      data-dragged={dragged || undefined}
      aria-current={isCurrent ? 'page' : undefined}
      tabIndex={isTabStop ? 0 : -1}
      draggable
      onFocus={() => onFocus(index)}
      onClick={() => openSession(session.id)}
      onDragStart={(event) => {
        event.dataTransfer.setData(SESSION_DRAG_MIME, session.id);
        event.dataTransfer.effectAllowed = 'move';
        setDragged(true);
      }}
      onDragEnd={() => setDragged(false)}
    >
      <span className={styles.dot} style={{ '--bullet': bullet }} />
      <span className={styles.title}>{session.title}</span>
      <span className={styles.meta}>
        {formatDateTime(session.startedAt)}
        {tags.slice(0, TAGS_SHOWN).map((tag) => (
          <i key={tag}>{tag}</i>
        ))}
        {moreTags.length > 0 && <i title={moreTags.join(', ')}>+{moreTags.length}</i>}
      </span>
    </button>
  );
});
