import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { EntityKind } from '../../shared/relations';
import type { TextKey } from '../../shared/translations';
import { useNavigate } from '../data/navigation';
import { anySession } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { Empty } from '../ui/messages';
import './directory.css';
import { Portrait } from '../parts/Portrait';
import { EntryEditor } from './editor/EntryEditor';
import { listEntries } from './entries';

const TEXTS: Record<EntityKind, { title: TextKey; add: TextKey; empty: TextKey }> = {
  person: { title: 'nav.people', add: 'people.addPerson', empty: 'people.empty.noPeople' },
  organisation: {
    title: 'nav.organisations',
    add: 'entity.addOrganisation',
    empty: 'entity.empty.noOrganisations',
  },
  project: { title: 'nav.projects', add: 'entity.addProject', empty: 'entity.empty.noProjects' },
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
  const [isAdding, setIsAdding] = useState(false);
  const {
    value: entries,
    error,
    readAgain,
  } = useLoaded(
    kind,
    async () => (await listEntries(kind)).sort((a, b) => a.name.localeCompare(b.name)),
    anySession,
  );
  return (
    <div className="page directory">
      <header className="directory-title">
        <h1>{t(TEXTS[kind].title)}</h1>
        <Button onClick={() => setIsAdding(true)}>{t(TEXTS[kind].add)}</Button>
      </header>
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
              <Portrait {...entry} size={2} />
              <b>{entry.name}</b>
              <span>{entry.email ?? entry.aliases?.join(', ')}</span>
            </button>
          </li>
        ))}
      </ul>
      {isAdding && (
        <EntryEditor
          kind={kind}
          onClose={() => setIsAdding(false)}
          onSaved={async () => {
            setIsAdding(false);
            await readAgain();
          }}
        />
      )}
    </div>
  );
}
