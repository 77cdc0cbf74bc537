import { useTranslation } from 'react-i18next';
import { RecordPage } from './RecordPage';
import { SessionEntries } from './SessionEntries';

export function EntityDetailPage({ kind, id }: { kind: 'organisation' | 'project'; id: string }) {
  const { t } = useTranslation();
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
