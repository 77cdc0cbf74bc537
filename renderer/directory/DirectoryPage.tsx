import { useTranslation } from 'react-i18next';
import type { EntityKind } from '../../shared/relations';
import { useLoaded } from '../data/useLoaded';
import { Empty, ErrorLine } from '../ui/messages';
import './directory.css';
import { Portrait } from '../parts/Portrait';
import { listEntries } from './entries';

const TEXTS: Record<EntityKind, { title: string; empty: string }> = {
  person: { title: 'nav.people', empty: 'people.empty.noPeople' },
  organisation: { title: 'nav.organisations', empty: 'entity.empty.noOrganisations' },
  project: { title: 'nav.projects', empty: 'entity.empty.noProjects' },
};

export function PeoplePage({ onOpenPerson }: { onOpenPerson: (id: string) => void }) {
  return <Directory kind="person" onOpen={onOpenPerson} />;
}

export function EntityDirectoryPage(props: {
  kind: 'organisation' | 'project';
  onOpen: (id: string) => void;
}) {
  return <Directory {...props} />;
}

function Directory({ kind, onOpen }: { kind: EntityKind; onOpen: (id: string) => void }) {
  const { t } = useTranslation();
  const { value: entries, error } = useLoaded(kind, () => listEntries(kind));
  return (
    <div className="page directory">
      <h1>{t(TEXTS[kind].title)}</h1>
      {error && <ErrorLine>{error}</ErrorLine>}
      {entries?.length === 0 && <Empty text={t(TEXTS[kind].empty)} />}
      <ul className="directory-list">
        {entries?.map((entry) => (
          <li key={entry.id}>
            <button type="button" className="directory-entry" onClick={() => onOpen(entry.id)}>
              <Portrait kind={kind} entry={entry} />
              <b>{entry.name}</b>
              <span>{entry.email ?? entry.aliases?.join(', ')}</span>
            </button>
          </li>
        ))}
      </ul>
    </div>
  );
}
