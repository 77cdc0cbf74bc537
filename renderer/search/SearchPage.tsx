import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { filterByFolder } from '../data/folders';
import { useKeptState } from '../data/keptState';
import { usePlace } from '../data/navigation';
import { useSessionItems } from '../data/sessionItems';
import { useSpaceFolders } from '../data/useFolders';
import { FailureLine } from '../parts/FailureLine';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import { Empty } from '../ui/messages';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../ui/Select';
import { ALL_KINDS, KindFilters } from './KindFilters';
import { ResultList } from './ResultCard';
import { SemanticHint } from './SemanticHint';
import styles from './search.module.css';
import { useSearch } from './useSearch';

const LIMIT = 100;

export function SearchPage({ initialQuery = '' }: { initialQuery?: string }) {
  const { t } = useTranslation();
  const { space } = usePlace();
  const [query, setQuery] = useKeptState('query', initialQuery);
  const [kinds, setKinds] = useKeptState('kinds', ALL_KINDS);
  const [folderId, setFolderId] = useKeptState<string | null>('folder', null);
  const sessionIds = useSessionsOf(folderId);
  const wanted = query.trim();
  const { results, searching, error } = useSearch({
    ...{ query: wanted, kinds, space, sessionIds },
    limit: LIMIT,
  });

  return (
    <div className={cn('page', styles.page)}>
      <header className={styles.head}>
        <h1>{t('common.search')}</h1>
        {results && t('search.sessionCount', { count: results.length })}
      </header>
      <label className={styles.field}>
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
      <div className={styles.filters}>
        <span>{t('search.inLabel')}</span>
        <KindFilters kinds={kinds} onChange={setKinds} />
        <FolderChoice value={folderId} onChange={setFolderId} />
        {searching && (
          <span className={styles.waiting} role="status">
            {t('search.searching')}
          </span>
        )}
      </div>
      <SemanticHint />

      {Boolean(error) && <FailureLine of={error} otherwise="search.failed" />}
      {!wanted && <Empty text={t('search.emptyPrompt')} />}
      {wanted && !searching && !error && results?.length === 0 && (
        <Empty text={t('search.noMatches')} />
      )}
      {results && results.length > 0 && <ResultList results={results} query={wanted} />}
    </div>
  );
}

const ALL_SESSIONS = 'all';

function FolderChoice({
  value,
  onChange,
}: {
  value: string | null;
  onChange: (folderId: string | null) => void;
}) {
  const { t } = useTranslation();
  const folders = useSpaceFolders();
  if (folders.length === 0) return null;
  return (
    <>
      <hr />
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the select is its control */}
      <label>
        {t('search.folderLabel')}
        <Select
          value={value ?? ALL_SESSIONS}
          onValueChange={(id) => onChange(id === ALL_SESSIONS ? null : id)}
        >
          <SelectTrigger size="sm" aria-label={t('search.folderLabel')}>
            <SelectValue />
          </SelectTrigger>
          <SelectContent>
            <SelectItem value={ALL_SESSIONS}>{t('search.allSessions')}</SelectItem>
            {folders.map(({ id, name }) => (
              <SelectItem key={id} value={id}>
                {name}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
      </label>
    </>
  );
}

/** A manual folder holds here what is filed in it, without its subfolders. */
function useSessionsOf(folderId: string | null): string | undefined {
  const folders = useSpaceFolders();
  const items = useSessionItems();
  return useMemo(() => {
    if (folderId === null) return undefined;
    const folder = folders.find(({ id }) => id === folderId);
    if (!folder) return '';
    const ids =
      folder.kind === 'manual'
        ? folder.sessionIds
        : filterByFolder(items, folder, folders).map(({ session }) => session.id);
    return ids.join(' ');
  }, [folderId, folders, items]);
}
