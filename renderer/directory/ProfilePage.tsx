import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { EntityKind } from '../../shared/relations';
import type { TextKey } from '../../shared/translations';
import { formatDate } from '../data/i18n';
import { useNavigate } from '../data/navigation';
import { anySession } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import './directory.css';
import { Portrait } from '../parts/Portrait';
import { EntryEditor } from './editor/EntryEditor';
import { isGone, readProfile } from './entries';

const TEXTS: Record<
  EntityKind,
  {
    list: 'people' | 'organisations' | 'projects';
    back: TextKey;
    sessions: TextKey;
    noSessions: TextKey;
  }
> = {
  person: {
    list: 'people',
    back: 'person.backToPeople',
    sessions: 'person.sessionsHeading',
    noSessions: 'person.sessionsEmpty',
  },
  organisation: {
    list: 'organisations',
    back: 'entity.backToOrganisations',
    sessions: 'entity.sessionsHeading',
    noSessions: 'entity.sessionsEmpty',
  },
  project: {
    list: 'projects',
    back: 'entity.backToProjects',
    sessions: 'entity.sessionsHeading',
    noSessions: 'entity.sessionsEmpty',
  },
};

export function PersonDetailPage({ personId }: { personId: string }) {
  return <Profile kind="person" id={personId} />;
}

export function EntityDetailPage(props: { kind: 'organisation' | 'project'; id: string }) {
  return <Profile {...props} />;
}

/** Who or what this is, and the sessions in which it came up. */
function Profile({ kind, id }: { kind: EntityKind; id: string }) {
  const { t } = useTranslation();
  const { open, openSession, replaceView } = useNavigate();
  const [isEditing, setIsEditing] = useState(false);
  const {
    value: profile,
    error,
    readAgain,
  } = useLoaded(`${kind} ${id}`, () => readProfile(kind, id), anySession);
  const texts = TEXTS[kind];
  return (
    <div className="page directory">
      <Button
        variant="ghost"
        size="sm"
        className="directory-back"
        onClick={() => open({ kind: texts.list })}
      >
        {t(texts.back)}
      </Button>
      {error && <FailureLine of={error} />}
      {profile && (
        <>
          <header className="profile-head">
            <Portrait {...profile.entry} size={4} />
            <div>
              <h1>{profile.entry.name}</h1>
              <p className="dateline">
                {[profile.entry.email, profile.entry.aliases?.join(', ')]
                  .filter(Boolean)
                  .join(' · ')}
              </p>
            </div>
            <Button variant="neutral" size="sm" onClick={() => setIsEditing(true)}>
              <Icon name="pen" />
              {t('common.edit')}
            </Button>
          </header>
          {profile.entry.notes && <p className="prose profile-notes">{profile.entry.notes}</p>}
          <h2>{t(texts.sessions, { count: profile.sessions.length })}</h2>
          {profile.sessions.length === 0 && (
            <p className="field-help">{t(texts.noSessions, { name: profile.entry.name })}</p>
          )}
          <ul className="directory-list">
            {profile.sessions.map((session) => (
              <li key={session.sessionId}>
                <button
                  type="button"
                  className="profile-session"
                  onClick={() => openSession(session.sessionId)}
                >
                  <b>{session.sessionTitle}</b>
                  <span>{formatDate(new Date(session.startedAt))}</span>
                </button>
              </li>
            ))}
          </ul>
          {isEditing && (
            <EntryEditor
              kind={kind}
              entry={profile.entry}
              onClose={() => setIsEditing(false)}
              onSaved={async () => {
                setIsEditing(false);
                if (await isGone(kind, id)) replaceView({ kind: texts.list });
                else await readAgain();
              }}
            />
          )}
        </>
      )}
    </div>
  );
}
