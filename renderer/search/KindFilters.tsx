import { useTranslation } from 'react-i18next';
import { SEARCH_KINDS } from '../../shared/choices';
import type { SearchKind } from '../../shared/contracts/search';
import { KIND_COLOR, KIND_LABEL_KEY } from '../parts/searchKinds';
import { cn } from '../ui/cn';

export const ALL_KINDS: SearchKind[] = [...SEARCH_KINDS];

/** What is searched. The last kind can't be taken out. */
export function KindFilters({
  kinds,
  onChange,
}: {
  kinds: SearchKind[];
  onChange: (kinds: SearchKind[]) => void;
}) {
  const { t } = useTranslation();
  const toggle = (kind: SearchKind) => {
    const next = ALL_KINDS.filter((other) => kinds.includes(other) !== (other === kind));
    if (next.length > 0) onChange(next);
  };
  return ALL_KINDS.map((kind) => (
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
  ));
}
