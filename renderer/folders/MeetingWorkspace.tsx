import { type ReactNode, useEffect, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire, SessionListItem } from '../../shared/records';
import type { Space } from '../../shared/session';
import { useKeptState } from '../data/keptState';
import { BrandWordmark } from '../parts/Brand';
import { FailureLine } from '../parts/FailureLine';
import { ResultList } from '../search/ResultCard';
import { useSearch } from '../search/useSearch';
import { SearchInput } from '../ui/fields';
import { rescueFocus } from '../ui/focus';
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
  const [query, setQuery] = useKeptState('query', '');
  const [dateFilter, setDateFilter] = useDateFilter();
  const [selectedId, setSelectedId] = useKeptState<string | null>('selected', null);
  // The last session takes the focus with it.
  const isEmpty = items.length === 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever it becomes empty
  useEffect(() => void rescueFocus(), [isEmpty]);
  const selected = items.find(({ session }) => session.id === selectedId) ?? null;

  const wanted = query.trim();
  const sessionIds = useMemo(() => items.map(({ session }) => session.id).join(' '), [items]);
  const { results, searching, error } = useSearch({
    ...{ query: wanted, space, sessionIds },
    limit: LIMIT,
  });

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
      {Boolean(error) && <FailureLine of={error} otherwise="search.failed" />}
      {wanted && results ? (
        results.length > 0 ? (
          <ResultList results={results} query={wanted} />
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
          {isEmpty && (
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
