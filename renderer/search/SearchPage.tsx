import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { SEARCH_KINDS } from '../../shared/choices';
import type { SearchKind, SearchResult } from '../../shared/contracts/search';
import { messageOf } from '../../shared/messageOf';
import type { Space } from '../../shared/session';
import { invoke } from '../data/bridge';
import { useNavigate, usePlace } from '../data/navigation';
import { FailureLine } from '../parts/FailureLine';
import { KIND_COLOR, KIND_LABEL_KEY } from '../parts/searchKinds';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import { Empty } from '../ui/messages';
import { ResultCard } from './ResultCard';
import './search.css';

const ALL_KINDS: SearchKind[] = [...SEARCH_KINDS];
const SEARCH_DELAY_MS = 180;
const LIMIT = 100;

export function SearchPage({ initialQuery = '' }: { initialQuery?: string }) {
  const { t } = useTranslation();
  const { space } = usePlace();
  const { openSession } = useNavigate();
  const [query, setQuery] = useState(initialQuery);
  const [kinds, setKinds] = useState<SearchKind[]>(ALL_KINDS);
  const wanted = query.trim();
  const { results, searching, error } = useSearch(wanted, kinds, space);

  // Something is always searched: the last kind can't be taken out.
  const toggle = (kind: SearchKind) => {
    const next = ALL_KINDS.filter((other) => kinds.includes(other) !== (other === kind));
    if (next.length > 0) setKinds(next);
  };

  return (
    <div className="page search-page">
      <header className="search-head">
        <h1>{t('common.search')}</h1>
        {results && t('search.sessionCount', { count: results.length })}
      </header>
      <label className="search-field">
        <Icon name="search" />
        <input
          type="search"
          // biome-ignore lint/a11y/noAutofocus: whoever opens the search wants to type
          autoFocus
          aria-label={t('common.search')}
          placeholder={t('search.placeholder')}
          value={query}
          onChange={(event) => setQuery(event.target.value)}
        />
      </label>
      <div className="search-filters">
        <span>{t('search.inLabel')}</span>
        {ALL_KINDS.map((kind) => (
          <button
            type="button"
            key={kind}
            className={cn('filter', KIND_COLOR[kind])}
            aria-pressed={kinds.includes(kind)}
            onClick={() => toggle(kind)}
          >
            <span className="pen" />
            {t(KIND_LABEL_KEY[kind])}
          </button>
        ))}
        {searching && (
          <span className="search-waiting" role="status">
            {t('search.searching')}
          </span>
        )}
      </div>

      {error && <FailureLine of={error} />}
      {!wanted && <Empty text={t('search.emptyPrompt')} />}
      {wanted && !searching && results?.length === 0 && <Empty text={t('search.noMatches')} />}
      {results && results.length > 0 && (
        <div className="search-results">
          {results.map((result) => (
            <ResultCard
              key={result.sessionId}
              result={result}
              query={wanted}
              onOpenSession={openSession}
            />
          ))}
        </div>
      )}
    </div>
  );
}

interface SearchState {
  results: SearchResult[] | null;
  searching: boolean;
  error: string | null;
}

const NOTHING: SearchState = { results: null, searching: false, error: null };

/** Earlier results stay until the next answer; answers to a query that has changed are dropped. */
function useSearch(query: string, kinds: SearchKind[], space: Space): SearchState {
  const [state, setState] = useState(NOTHING);
  useEffect(() => {
    if (!query) return setState(NOTHING);
    setState(({ results }) => ({ results, searching: true, error: null }));
    let current = true;
    const timer = setTimeout(async () => {
      let next: Partial<SearchState>;
      try {
        next = await invoke('search:run', { query, kinds, limit: LIMIT, space });
      } catch (failure) {
        next = { error: messageOf(failure) };
      }
      if (current) setState((last) => ({ ...last, ...next, searching: false }));
    }, SEARCH_DELAY_MS);
    return () => {
      current = false;
      clearTimeout(timer);
    };
  }, [query, kinds, space]);
  return state;
}
