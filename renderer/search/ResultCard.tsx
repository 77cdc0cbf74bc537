import { useTranslation } from 'react-i18next';
import type { SearchResult } from '../../shared/contracts/search';
import { formatDay, formatSec } from '../data/format';
import { useNavigate } from '../data/navigation';
import { KIND_COLOR, KIND_LABEL_KEY } from '../parts/searchKinds';
import { cn } from '../ui/cn';
import styles from './search.module.css';

/** Finds, one session below the other. */
export function ResultList({ results, query }: { results: SearchResult[]; query: string }) {
  const { openSession } = useNavigate();
  return (
    <div className={cn('margin-line', styles.results)}>
      {results.map((result) => (
        <ResultCard
          key={result.sessionId}
          result={result}
          query={query}
          onOpenSession={openSession}
        />
      ))}
    </div>
  );
}

/** One session's finds: where it was said stands in the margin, what was said beside it. */
export function ResultCard({
  result,
  query,
  onOpenSession,
}: {
  result: SearchResult;
  query: string;
  onOpenSession: (sessionId: string, seekSec?: number) => void;
}) {
  const { t } = useTranslation();
  const { sessionId, sessionTitle, startedAt, totalMatches, snippets } = result;
  return (
    <article>
      <button type="button" className={styles.resultHead} onClick={() => onOpenSession(sessionId)}>
        <time dateTime={startedAt}>{formatDay(startedAt)}</time>
        <b>
          <Highlighted text={sessionTitle} query={query} />
        </b>
        <span>{t('search.matchCount', { count: totalMatches })}</span>
      </button>
      {snippets.map(({ kind, text, atSec }) => (
        <button
          type="button"
          className={cn(styles.snippet, KIND_COLOR[kind])}
          key={`${kind} ${atSec} ${text}`}
          onClick={() => onOpenSession(sessionId, atSec)}
        >
          <span className={styles.where}>
            <span className="pen" />
            {t(KIND_LABEL_KEY[kind])}
            {atSec !== undefined && <time>{formatSec(atSec)}</time>}
          </span>
          <span className={styles.said}>
            <Highlighted text={text} query={query} />
          </span>
        </button>
      ))}
    </article>
  );
}

export function Highlighted({ text, query }: { text: string; query: string }) {
  if (!query) return text;
  const literal = query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  // Splitting at a group keeps what was found, at every odd place.
  return text.split(new RegExp(`(${literal})`, 'gi')).map((part, place) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one text have only their order
    place % 2 === 1 ? <mark key={place}>{part}</mark> : part,
  );
}
