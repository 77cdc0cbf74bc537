import { useEffect, useState } from 'react';
import type { SearchResult } from '../../shared/contracts/search';
import type { Space } from '../../shared/session';
import { invoke } from '../data/bridge';

const SEARCH_DELAY_MS = 150;

/** The newest answer to a query that is still being typed; null without a query and before the first one. */
export function useSidebarSearch(query: string, space: Space): SearchResult[] | null {
  const [results, setResults] = useState<SearchResult[] | null>(null);

  useEffect(() => {
    if (!query) return setResults(null);
    let current = true;
    const show = (next: SearchResult[]) => {
      if (current) setResults(next);
    };
    const timer = setTimeout(() => {
      invoke('search:run', { query, space }).then(
        (reply) => show(reply.results),
        () => show([]),
      );
    }, SEARCH_DELAY_MS);
    return () => {
      current = false;
      clearTimeout(timer);
    };
  }, [query, space]);

  return results;
}
