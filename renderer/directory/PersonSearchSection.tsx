import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from '../data/navigation';
import { FailureLine } from '../parts/FailureLine';
import { ALL_KINDS, KindFilters } from '../search/KindFilters';
import { ResultList } from '../search/ResultCard';
import { useSearch } from '../search/useSearch';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { SearchInput } from '../ui/fields';
import styles from './directory.module.css';
import type { DirectoryEntry } from './entries';

const LIMIT = 50;

/** What was said and written about somebody. Without a query it is everything. */
export function PersonSearchSection({ person }: { person: DirectoryEntry }) {
  const { t } = useTranslation();
  const { open } = useNavigate();
  const [query, setQuery] = useState('');
  const [kinds, setKinds] = useState(ALL_KINDS);
  const { id: personId, name, aliases = [] } = person;
  const wanted = query.trim();
  const { results, searching, error } = useSearch({ query: wanted, personId, kinds, limit: LIMIT });
  return (
    <section className={cn(styles.part, styles.search)}>
      <h2>{t('common.search')}</h2>
      <div className={styles.tools}>
        <span>{t('person.searchFor', { terms: [name, ...aliases].join(', ') })}</span>
        <Button
          variant="ghost"
          size="xs"
          onClick={() => open({ kind: 'search', initialQuery: name })}
        >
          <span className="sentence">{t('person.openInGlobalSearch')}</span>
        </Button>
      </div>
      <SearchInput
        label={t('person.searchPlaceholder')}
        value={query}
        onChange={({ target }) => setQuery(target.value)}
      />
      <div className={styles.filters}>
        <KindFilters kinds={kinds} onChange={setKinds} />
        {searching && (
          <span className="sentence" role="status">
            {t('person.searching')}
          </span>
        )}
      </div>
      {Boolean(error) && <FailureLine of={error} otherwise="search.failed" />}
      {!searching && !error && results?.length === 0 && (
        <p className="field-help">{t('person.searchNoMatches')}</p>
      )}
      {results && results.length > 0 && (
        <div className={styles.finds}>
          <ResultList results={results} query={wanted} />
        </div>
      )}
    </section>
  );
}
