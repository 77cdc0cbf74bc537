import { useVirtualizer } from '@tanstack/react-virtual';
import { useLayoutEffect, useRef, useState } from 'react';
import type { FolderWire, SessionListItem } from '../../shared/records';
import { folderCrumbsFor, relativeCrumbs } from '../data/folders';
import { formatDate } from '../data/i18n';
import './folders.css';

/** Every entry has a line for its title and one for its place and tags. */
const ENTRY_HEIGHT = 60;

/** Sessions as one looks them up: the date in the margin, the title beside it. Scrolls with its page. */
export function SessionIndex({
  items,
  folders,
  currentFolderId = null,
  onOpenSession,
}: {
  items: SessionListItem[];
  folders: FolderWire[];
  currentFolderId?: string | null;
  onOpenSession: (id: string) => void;
}) {
  const list = useRef<HTMLUListElement>(null);
  const [scrollMargin, setScrollMargin] = useState(0);
  useLayoutEffect(() => setScrollMargin(list.current?.offsetTop ?? 0), []);

  const rows = useVirtualizer({
    count: items.length,
    getScrollElement: () => list.current?.closest('.content') ?? null,
    estimateSize: () => ENTRY_HEIGHT,
    scrollMargin,
    overscan: 6,
  });

  return (
    <ul className="session-index" ref={list} style={{ height: rows.getTotalSize() }}>
      {rows.getVirtualItems().map(({ index, start }) => {
        const item = items[index];
        if (!item) return null;
        const { id, title, startedAt, tags = [] } = item.session;
        const place = relativeCrumbs(folderCrumbsFor(id, folders), currentFolderId);
        return (
          <li key={id} style={{ transform: `translateY(${start - scrollMargin}px)` }}>
            <button type="button" className="session-entry" onClick={() => onOpenSession(id)}>
              <time dateTime={startedAt}>{formatDate(new Date(startedAt))}</time>
              <b>{title}</b>
              <span>
                {place.length > 0 && (
                  <span className="session-place">
                    {place.map((crumb) => crumb.name).join(' › ')}
                  </span>
                )}
                {tags.map((tag) => (
                  <i className="tag" key={tag}>
                    {tag}
                  </i>
                ))}
              </span>
            </button>
          </li>
        );
      })}
    </ul>
  );
}
