import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { TextKey } from '../../shared/translations';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { SearchInput } from '../ui/fields';
import { Empty } from '../ui/messages';
import { Segmented } from '../ui/Segmented';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../ui/Select';
import { InPieces } from '../ui/WhenNear';
import shared from './directory.module.css';
import { EntityEditor } from './editor/EntityEditor';
import styles from './entities/cards.module.css';
import { ENTITY_ORDERS, type EntityOrder } from './entities/entityOrder';
import { OrganisationCard } from './entities/OrganisationCard';
import { ProjectCard } from './entities/ProjectCard';
import { CARD_MODES, type ListedKind, useEntityDirectory } from './entities/useEntityDirectory';
import type { DirectoryEntry } from './entries';
import { LinkPicker } from './relations/LinkPicker';

const TEXTS: Record<ListedKind, Record<'title' | 'search' | 'add' | 'empty', TextKey>> = {
  organisation: {
    title: 'nav.organisations',
    search: 'entity.searchCompanies',
    add: 'entity.addOrganisation',
    empty: 'entity.empty.noOrganisations',
  },
  project: {
    title: 'nav.projects',
    search: 'entity.searchPlaceholder',
    add: 'entity.addProject',
    empty: 'entity.empty.noProjects',
  },
};

const CARD_PX = 60; // with its neighbours in the same row

/** All organisations or all projects, as cards. Dropping one on another links them. */
export function EntityDirectoryPage({ kind }: { kind: ListedKind }) {
  const { t } = useTranslation();
  const directory = useEntityDirectory(kind);
  const { isLoading, failure, shown, query, order, cardMode, pendingLink } = directory;
  const [editing, setEditing] = useState<'new' | DirectoryEntry | null>(null);
  const texts = TEXTS[kind];
  const Card = kind === 'organisation' ? OrganisationCard : ProjectCard;
  return (
    <div className="page">
      <div className={styles.tools}>
        <SearchInput
          label={t(texts.search)}
          value={query}
          onChange={({ target }) => directory.setQuery(target.value)}
        />
        {kind === 'organisation' && (
          <Segmented
            label={t('people.viewToggle.ariaLabel')}
            value={cardMode}
            options={CARD_MODES.map((mode) => [mode, t(`entity.companyMode.${mode}`)])}
            onChange={directory.setCardMode}
          />
        )}
        <Select value={order} onValueChange={(next) => directory.setOrder(next as EntityOrder)}>
          <SelectTrigger
            size="sm"
            title={t('entity.sort.label')}
            aria-label={t('entity.sort.label')}
          >
            <SelectValue />
          </SelectTrigger>
          <SelectContent position="popper">
            {ENTITY_ORDERS.map((one) => (
              <SelectItem key={one} value={one}>
                {t(`entity.sort.${one}`)}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
        <Button onClick={() => setEditing('new')}>{t(texts.add)}</Button>
      </div>
      <header className={styles.title}>
        <h1>{t(texts.title)}</h1>
        <span className={shared.count}>{directory.count}</span>
      </header>
      {Boolean(failure) && <FailureLine of={failure} />}
      {isLoading && <p className="field-help page-loading">{t('common.loading')}</p>}
      {!isLoading && !failure && shown.length === 0 && (
        <Empty text={t(query.trim() ? 'entity.empty.noMatches' : texts.empty)} />
      )}
      <InPieces items={shown} height={CARD_PX}>
        {(piece) => (
          <ul className={styles.cards}>
            {piece.map((entry) => (
              <Card key={entry.id} entry={entry} directory={directory} onEdit={setEditing} />
            ))}
          </ul>
        )}
      </InPieces>

      {editing && (
        <EntityEditor
          kind={kind}
          entity={editing === 'new' ? undefined : editing}
          onClose={() => setEditing(null)}
          onSaved={async () => {
            setEditing(null);
            directory.readAgain();
          }}
        />
      )}
      {pendingLink && (
        <LinkPicker
          self={pendingLink.target}
          preselected={pendingLink.dropped}
          onLinked={async () => directory.confirmLink(pendingLink.target, pendingLink.dropped)}
          onClose={directory.stopLinking}
        />
      )}
    </div>
  );
}
