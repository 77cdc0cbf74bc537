import { useTranslation } from 'react-i18next';
import type { DirectoryMention } from '../../shared/contracts/directory';
import { useNavigate } from '../data/navigation';
import { cn } from '../ui/cn';
import { InPieces } from '../ui/WhenNear';
import styles from './directory.module.css';
import { PersonSearchSection } from './PersonSearchSection';
import { RecordPage } from './RecordPage';
import { SessionEntries } from './SessionEntries';

export function PersonDetailPage({ personId }: { personId: string }) {
  const { t } = useTranslation();
  return (
    <RecordPage kind="person" id={personId}>
      {({ entry, sessions, mentions }) => (
        <>
          <SessionEntries sessions={sessions} empty={t('person.sessionsEmpty')} />
          <Mentions mentions={mentions} />
          {/* Somebody else, or other names, find other things. */}
          <PersonSearchSection
            key={[entry.id, entry.name, entry.aliases].join('\n')}
            person={entry}
          />
        </>
      )}
    </RecordPage>
  );
}

function Mentions({ mentions }: { mentions: DirectoryMention[] }) {
  const { t } = useTranslation();
  const { openSession } = useNavigate();
  return (
    <section className={styles.part}>
      <h2>{t('person.mentionsHeading', { count: mentions.length })}</h2>
      {mentions.length === 0 ? (
        <p className="field-help">{t('person.mentionsEmpty')}</p>
      ) : (
        <div>
          <InPieces items={mentions} height={22}>
            {(piece) => (
              <ul className={styles.mentions}>
                {piece.map(({ sessionId, sessionTitle, mentionId, name, sources, dismissed }) => (
                  <li key={`${sessionId} ${mentionId}`}>
                    <button
                      type="button"
                      className={cn(dismissed && styles.dismissed)}
                      onClick={() => openSession(sessionId)}
                    >
                      <b>{name}</b>
                      {dismissed && <small className="tag">{t('person.dismissed')}</small>}
                      <span>
                        {sessionTitle} · {t('person.sourceCount', { count: sources.length })}
                      </span>
                    </button>
                  </li>
                ))}
              </ul>
            )}
          </InPieces>
        </div>
      )}
    </section>
  );
}
