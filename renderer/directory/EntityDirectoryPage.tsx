import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { TextKey } from '../../shared/translations';
import { compareNames } from '../data/i18n';
import { useNavigate } from '../data/navigation';
import { anySession } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { Empty } from '../ui/messages';
import './directory.css';
import { Portrait } from '../parts/Portrait';
import { EntityEditor } from './editor/EntityEditor';
import { listEntries } from './entries';

type Kind = 'organisation' | 'project';

const TEXTS: Record<Kind, { title: TextKey; add: TextKey; empty: TextKey }> = {
  organisation: {
    title: 'nav.organisations',
    add: 'entity.addOrganisation',
    empty: 'entity.empty.noOrganisations',
  },
  project: { title: 'nav.projects', add: 'entity.addProject', empty: 'entity.empty.noProjects' },
};

export function EntityDirectoryPage({ kind }: { kind: Kind }) {
  const { t } = useTranslation();
  const { openEntity } = useNavigate();
  const [isAdding, setIsAdding] = useState(false);
  const {
    value: entries,
    error,
    readAgain,
  } = useLoaded(kind, async () => (await listEntries(kind)).sort(compareNames), anySession);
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
              <span>{entry.aliases?.join(', ')}</span>
            </button>
          </li>
        ))}
      </ul>
      {isAdding && (
        <EntityEditor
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
