import { useEffect, useState } from 'react';
import type { ChannelInput } from '../../shared/contracts';
import type { SearchResult } from '../../shared/contracts/search';
import { invoke } from '../data/bridge';

interface SearchState {
  results: SearchResult[] | null;
  searching: boolean;
  error: unknown;
}

const NOTHING: SearchState = { results: null, searching: false, error: null };
const DELAY_MS = 180;

/**
 * Asks once for each pause in typing; nothing for an empty query, unless it is about a person. Earlier results stay until the next
 * answer, and answers to a query that has changed are dropped. `sessionIds` stand in one text, so that a
 * list that was read again searches only when it holds others.
 */
export function useSearch({
  query,
  kinds,
  space,
  limit,
  personId,
  sessionIds,
}: Omit<ChannelInput<'search:run'>, 'sessionIds'> & { sessionIds?: string }): SearchState {
  const [state, setState] = useState(NOTHING);
  useEffect(() => {
    if (!query && !personId) return setState(NOTHING);
    setState(({ results }) => ({ results, searching: true, error: null }));
    let current = true;
    const timer = setTimeout(async () => {
      let next: Partial<SearchState>;
      try {
        const among = sessionIds?.split(' ').filter(Boolean);
        next = await invoke('search:run', {
          ...{ query, kinds, limit, space, personId },
          sessionIds: among,
        });
      } catch (error) {
        next = { error };
      }
      if (current) setState((last) => ({ ...last, ...next, searching: false }));
    }, DELAY_MS);
    return () => {
      current = false;
      clearTimeout(timer);
    };
  }, [query, kinds, space, limit, personId, sessionIds]);
  return state;
}
