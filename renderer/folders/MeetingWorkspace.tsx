import { type ReactNode, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire, SessionListItem } from '../../shared/records';
import type { Space } from '../../shared/session';
import { BrandWordmark } from '../parts/Brand';
import { FailureLine } from '../parts/FailureLine';
import { ResultList } from '../search/ResultCard';
import { useSearch } from '../search/useSearch';
import { SearchInput } from '../ui/fields';
import { Empty } from '../ui/messages';
import { DATE_FILTERS, useDateFilter } from './dateFilter';
import styles from './MeetingWorkspace.module.css';
import { Overview } from './Overview';
import { SessionCards } from './SessionCards';

const LIMIT = 200;

/** The sessions of one scope: searched, listed with what is still open in them, and as pictures. */
export function MeetingWorkspace({
  items,
  searchPlaceholder,
  scopeEmpty,
  space,
  allFolders = [],
  currentFolderId = null,
  onOpenFolder,
  afterOverview,
}: {
  /** Newest first. Another scope is another workspace: give it a `key`. */
  items: SessionListItem[];
  searchPlaceholder: string;
  scopeEmpty: string;
  /** None where sessions of every space come together. */
  space?: Space;
  allFolders?: FolderWire[];
  currentFolderId?: string | null;
  onOpenFolder?: (folderId: string) => void;
  /** Stands between the list and the pictures. */
  afterOverview?: ReactNode;
}) {
  const { t } = useTranslation();
  const [query, setQuery] = useState('');
  const [dateFilter, setDateFilter] = useDateFilter();
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const selected = items.find(({ session }) => session.id === selectedId) ?? null;

  const wanted = query.trim();
  const { results, searching, error } = useSearch({ query: wanted, space, limit: LIMIT });
  const ids = useMemo(() => new Set(items.map(({ session }) => session.id)), [items]);
  const hits = results?.filter(({ sessionId }) => ids.has(sessionId));

  return (
    <>
      <div className={styles.tools}>
        <SearchInput
          className={styles.search}
          label={searchPlaceholder}
          value={query}
          onChange={({ target }) => setQuery(target.value)}
        />
        {!wanted && items.length > 0 && (
          <div className="segmented">
            {DATE_FILTERS.map((choice) => (
              <button
                type="button"
                key={choice}
                aria-pressed={choice === dateFilter}
                title={t(`workspace.dateFilter.${choice}Hint`)}
                onClick={() => setDateFilter(choice)}
              >
                {t(`workspace.dateFilter.${choice}`)}
              </button>
            ))}
          </div>
        )}
      </div>
      {searching && (
        <p className={styles.searching} role="status">
          {t('workspace.searching')}
        </p>
      )}
      {Boolean(error) && <FailureLine of={error} />}
      {wanted && hits ? (
        hits.length > 0 ? (
          <ResultList results={hits} query={wanted} />
        ) : (
          !searching && !error && <Empty text={t('workspace.noMatches')} />
        )
      ) : (
        <>
          {items.length > 0 && (
            <Overview
              {...{ items, space, dateFilter, allFolders, currentFolderId, selected, onOpenFolder }}
              onSelect={setSelectedId}
            />
          )}
          {!selected && afterOverview}
          {!selected && items.length > 0 && <SessionCards items={items} />}
          {items.length === 0 && (
            <div className={styles.empty}>
              <BrandWordmark />
              <p className="sentence">{scopeEmpty}</p>
            </div>
          )}
        </>
      )}
    </>
  );
}
