import { useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire, SessionListItem } from '../../shared/records';
import type { Space } from '../../shared/session';
import { formatBytes, formatRelative } from '../data/format';
import { useNavigate } from '../data/navigation';
import { cn } from '../ui/cn';
import { Empty } from '../ui/messages';
import { type DateFilter, LAYOUTS, useLayoutChoice, withinDates } from './dateFilter';
import { MeetingPreview } from './MeetingPreview';
import { OpenItems } from './OpenItems';
import styles from './Overview.module.css';
import { RecentMeetingsList } from './RecentMeetingsList';

const RANGE_KEY = {
  month: 'workspace.range.30days',
  quarter: 'workspace.range.90days',
  year: 'workspace.range.year',
} as const;

/** The sessions in a list, and beside it what is still open in them or the one that was chosen. */
export function Overview({
  items,
  space = 'business',
  dateFilter,
  allFolders,
  currentFolderId,
  selected,
  onSelect,
  onOpenFolder,
}: {
  items: SessionListItem[];
  space?: Space;
  dateFilter: DateFilter;
  allFolders: FolderWire[];
  currentFolderId: string | null;
  selected: SessionListItem | null;
  onSelect: (sessionId: string | null) => void;
  onOpenFolder?: (folderId: string) => void;
}) {
  const { t } = useTranslation();
  const { openSession } = useNavigate();
  const [layout, setLayout] = useLayoutChoice();
  const shown = useMemo(() => withinDates(items, dateFilter), [items, dateFilter]);
  const bytes = shown.reduce(
    (sum, { mic, systemAudio, screenshots }) =>
      sum + mic.bytes + systemAudio.bytes + screenshots.bytes,
    0,
  );
  const facts = [
    shown.length < items.length &&
      t('workspace.sessionCountOf', { count: shown.length, total: items.length }),
    formatBytes(bytes),
    shown[0] && t('workspace.lastActivity', { when: formatRelative(shown[0].session.startedAt) }),
  ];
  const isStudy = space === 'study';
  const list = useRef<HTMLElement>(null);
  const closePreview = () => {
    list.current?.querySelector<HTMLElement>('[aria-current] > button:last-of-type')?.focus();
    onSelect(null);
  };
  return (
    <div className={cn(isStudy && !selected ? '' : 'spread')}>
      <section ref={list}>
        <header className={styles.head}>
          <h2>
            {t(isStudy ? 'workspace.sessions' : 'workspace.meetings')} <small>{shown.length}</small>
          </h2>
          <span className={styles.facts}>{facts.filter(Boolean).join(' · ')}</span>
          <span className="wordswitch">
            {LAYOUTS.map((choice) => (
              <button
                type="button"
                key={choice}
                aria-pressed={choice === layout}
                title={t(`workspace.layout.${choice}Hint`)}
                onClick={() => setLayout(choice)}
              >
                {t(`workspace.layout.${choice}`)}
              </button>
            ))}
          </span>
        </header>
        {shown.length > 0 ? (
          <RecentMeetingsList
            items={shown}
            {...{ layout, allFolders, currentFolderId, onOpenFolder }}
            selectedId={selected?.session.id ?? null}
            onSelectSession={onSelect}
            onOpenSession={openSession}
          />
        ) : (
          <Empty
            text={
              dateFilter === 'all'
                ? t('workspace.noMeetings')
                : t('workspace.noMeetingsInRange', { range: t(RANGE_KEY[dateFilter]) })
            }
          />
        )}
      </section>
      {selected ? (
        <aside>
          <MeetingPreview
            key={selected.session.id}
            session={selected.session}
            space={space}
            onClose={closePreview}
          />
        </aside>
      ) : (
        !isStudy && (
          <aside>
            <OpenItems items={shown} />
          </aside>
        )
      )}
    </div>
  );
}
