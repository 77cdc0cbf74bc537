import { useTranslation } from 'react-i18next';
import type { EntityKind } from '../../shared/relations';
import { formatDate } from '../data/i18n';
import { useLoaded } from '../data/useLoaded';
import { Button } from '../ui/Button';
import { ErrorLine } from '../ui/messages';
import './directory.css';
import { Portrait } from '../parts/Portrait';
import { readProfile } from './entries';

const TEXTS: Record<EntityKind, { back: string; sessions: string; noSessions: string }> = {
  person: {
    back: 'person.backToPeople',
    sessions: 'person.sessionsHeading',
    noSessions: 'person.sessionsEmpty',
  },
  organisation: {
    back: 'entity.backToOrganisations',
    sessions: 'entity.sessionsHeading',
    noSessions: 'entity.sessionsEmpty',
  },
  project: {
    back: 'entity.backToProjects',
    sessions: 'entity.sessionsHeading',
    noSessions: 'entity.sessionsEmpty',
  },
};

export function PersonDetailPage({
  personId,
  ...callbacks
}: {
  personId: string;
  onBack: () => void;
  onOpenSession: (id: string) => void;
}) {
  return <Profile kind="person" id={personId} {...callbacks} />;
}

export function EntityDetailPage(props: {
  kind: 'organisation' | 'project';
  id: string;
  onBack: () => void;
  onOpenSession: (id: string) => void;
}) {
  return <Profile {...props} />;
}

/** Who or what this is, and the sessions in which it came up. */
function Profile({
  kind,
  id,
  onBack,
  onOpenSession,
}: {
  kind: EntityKind;
  id: string;
  onBack: () => void;
  onOpenSession: (id: string) => void;
}) {
  const { t } = useTranslation();
  const { value: profile, error } = useLoaded(`${kind} ${id}`, () => readProfile(kind, id));
  const texts = TEXTS[kind];
  return (
    <div className="page directory">
      <Button variant="ghost" size="sm" className="directory-back" onClick={onBack}>
        {t(texts.back)}
      </Button>
      {error && <ErrorLine>{error}</ErrorLine>}
      {profile && (
        <>
          <header className="profile-head">
            <Portrait kind={kind} entry={profile.entry} large />
            <div>
              <h1>{profile.entry.name}</h1>
              <p className="dateline">
                {[profile.entry.email, profile.entry.aliases?.join(', ')]
                  .filter(Boolean)
                  .join(' · ')}
              </p>
            </div>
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
                  onClick={() => onOpenSession(session.sessionId)}
                >
                  <b>{session.sessionTitle}</b>
                  <span>{formatDate(new Date(session.startedAt))}</span>
                </button>
              </li>
            ))}
          </ul>
        </>
      )}
    </div>
  );
}
