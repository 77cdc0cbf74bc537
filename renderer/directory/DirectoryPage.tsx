import { useTranslation } from 'react-i18next';
import type { EntityKind } from '../../shared/relations';
import type { TextKey } from '../../shared/translations';
import { useNavigate } from '../data/navigation';
import { anySession } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { Empty } from '../ui/messages';
import './directory.css';
import { Portrait } from '../parts/Portrait';
import { listEntries } from './entries';

const TEXTS: Record<EntityKind, { title: TextKey; empty: TextKey }> = {
  person: { title: 'nav.people', empty: 'people.empty.noPeople' },
  organisation: { title: 'nav.organisations', empty: 'entity.empty.noOrganisations' },
  project: { title: 'nav.projects', empty: 'entity.empty.noProjects' },
};

export function PeoplePage() {
  return <Directory kind="person" />;
}

export function EntityDirectoryPage({ kind }: { kind: 'organisation' | 'project' }) {
  return <Directory kind={kind} />;
}

function Directory({ kind }: { kind: EntityKind }) {
  const { t } = useTranslation();
  const { openEntity } = useNavigate();
  const { value: entries, error } = useLoaded(kind, () => listEntries(kind), anySession);
  return (
    <div className="page directory">
      <h1>{t(TEXTS[kind].title)}</h1>
      {error && <FailureLine of={error} />}
      {entries?.length === 0 && <Empty text={t(TEXTS[kind].empty)} />}
      <ul className="directory-list">
        {entries?.map((entry) => (
          <li key={entry.id}>
            <button
              type="button"
              className="directory-entry"
              onClick={() => openEntity(kind, entry.id)}
            >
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
