import { useTranslation } from 'react-i18next';
import type { SearchResult } from '../../shared/contracts/search';
import type { FolderWire } from '../../shared/records';
import { bulletColorFor } from '../data/folders';
import { formatDateTime, formatSec } from '../data/format';
import { useNavigate } from '../data/navigation';
import { FailureLine } from '../parts/FailureLine';
import { KIND_COLOR, KIND_LABEL_KEY } from '../parts/searchKinds';
import { cn } from '../ui/cn';
import styles from './SessionPane.module.css';
import scrollers from './Sidebar.module.css';

/** What the sidebar's search found. */
export function SearchResults({
  results,
  error,
  currentId,
  folders,
}: {
  /** Null while the first answer is on its way. */
  results: SearchResult[] | null;
  error: unknown;
  currentId: string | null;
  folders: FolderWire[];
}) {
  const { t } = useTranslation();
  const { openSession } = useNavigate();
  if (error) return <FailureLine of={error} otherwise="search.failed" />;
  if (!results?.length) {
    return (
      <p className={styles.empty} role="status">
        {t(results ? 'sidebar.noMatches' : 'sidebar.searching')}
      </p>
    );
  }
  return (
    <ul aria-label={t('sidebar.sessionsLabel')} className={cn(scrollers.scroller, styles.rows)}>
      {results.map(({ sessionId: id, sessionTitle, startedAt, totalMatches, snippets }) => (
        <li key={id}>
          <button
            type="button"
            className={styles.row}
            aria-current={id === currentId ? 'page' : undefined}
            onClick={() => openSession(id)}
          >
            <span className={styles.dot} style={{ '--bullet': bulletColorFor(id, folders) }} />
            <span className={styles.title}>{sessionTitle}</span>
            <span className={styles.meta}>
              {formatDateTime(startedAt)} · {t('sidebar.matchCount', { count: totalMatches })}
            </span>
          </button>
          {snippets.map(({ kind, text, atSec }) => (
            <button
              type="button"
              className={cn(styles.snippet, KIND_COLOR[kind])}
              key={`${kind} ${atSec} ${text}`}
              onClick={() => openSession(id, atSec)}
            >
              <span className="pen" />
              <span>
                <b>
                  {t(KIND_LABEL_KEY[kind])}
                  {atSec !== undefined && ` · ${formatSec(atSec)}`}
                </b>{' '}
                {text}
              </span>
            </button>
          ))}
        </li>
      ))}
    </ul>
  );
}
