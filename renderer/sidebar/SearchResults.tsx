import { useTranslation } from 'react-i18next';
import type { SearchKind, SearchResult } from '../../shared/contracts/search';
import type { FolderWire } from '../../shared/records';
import { bulletColorFor } from '../data/folders';
import { formatDateTime, formatSec } from '../data/format';
import type { View } from '../data/views';
import { cn } from '../ui/cn';

export const KIND_LABEL_KEY: Record<SearchKind, string> = {
  transcript: 'kind.transcript',
  summary: 'kind.summary',
  task: 'kind.task',
  decision: 'kind.decision',
  mention: 'kind.mention',
};

/** The class that gives a kind its pen; what was said and who was named share one. */
export const KIND_COLOR: Record<SearchKind, string> = {
  transcript: 'pen-mention',
  summary: 'pen-summary',
  task: 'pen-task',
  decision: 'pen-decision',
  mention: 'pen-mention',
};

/** What the sidebar's search found; null while the first answer is on its way. */
export function SearchResults({
  results,
  currentId,
  folders,
  onSelect,
}: {
  results: SearchResult[] | null;
  currentId: string | null;
  folders: FolderWire[];
  onSelect: (view: View) => void;
}) {
  const { t } = useTranslation();
  if (!results?.length) {
    return (
      <p className="sidebar-empty" role="status">
        {t(results ? 'sidebar.noMatches' : 'sidebar.searching')}
      </p>
    );
  }
  return (
    <ul className="session-rows">
      {results.map(({ sessionId: id, sessionTitle, startedAt, totalMatches, snippets }) => (
        <li key={id}>
          <button
            type="button"
            className="session-row"
            aria-current={id === currentId ? 'page' : undefined}
            title={sessionTitle}
            onClick={() => onSelect({ kind: 'session', id })}
          >
            <span className="session-dot" style={{ '--bullet': bulletColorFor(id, folders) }} />
            <span className="session-row-title">{sessionTitle}</span>
            <span className="session-row-meta">
              {formatDateTime(startedAt)} · {t('sidebar.matchCount', { count: totalMatches })}
            </span>
          </button>
          {snippets.map(({ kind, text, atSec }) => (
            <button
              type="button"
              className={cn('session-snippet', KIND_COLOR[kind])}
              key={`${kind} ${atSec} ${text}`}
              title={text}
              onClick={() =>
                onSelect({ kind: 'session', id, ...(atSec !== undefined && { seekSec: atSec }) })
              }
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
