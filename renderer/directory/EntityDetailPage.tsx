import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { useLoadedSessionItems } from '../data/sessionItems';
import { MeetingWorkspace } from '../folders/MeetingWorkspace';
import { addToProject } from './entities/projectSessions';
import type { ListedKind } from './entities/useEntityDirectory';
import type { Profile } from './entries';
import { RecordPage } from './RecordPage';
import { SessionEntries } from './SessionEntries';

export function EntityDetailPage({ kind, id }: { kind: ListedKind; id: string }) {
  const { t } = useTranslation();
  if (kind === 'project') {
    return (
      <RecordPage
        key={id}
        kind={kind}
        id={id}
        onSession={addToProject}
        below={(profile) => <ProjectSessions profile={profile} />}
      />
    );
  }
  return (
    <RecordPage kind={kind} id={id}>
      {({ entry, sessions }) => (
        <SessionEntries
          sessions={sessions}
          empty={t('entity.sessionsEmpty', { name: entry.name })}
        />
      )}
    </RecordPage>
  );
}

function ProjectSessions({ profile: { entry, sessions } }: { profile: Profile }) {
  const { t } = useTranslation();
  const all = useLoadedSessionItems();
  const items = useMemo(() => {
    const ids = new Set(sessions.map(({ sessionId }) => sessionId));
    return all?.filter(({ session }) => ids.has(session.id));
  }, [all, sessions]);
  if (!items) return null;
  return (
    <MeetingWorkspace
      items={items}
      searchPlaceholder={t('entity.project.searchPlaceholder', { name: entry.name })}
      scopeEmpty={t('entity.project.scopeEmpty', { name: entry.name })}
    />
  );
}
