import { useTranslation } from 'react-i18next';
import type { MentioningSession } from '../../shared/contracts/directory';
import { formatDay } from '../data/format';
import { useNavigate } from '../data/navigation';
import { InPieces } from '../ui/WhenNear';
import styles from './directory.module.css';

/** The sessions in which a record came up, as a part of its page. */
export function SessionEntries({
  sessions,
  empty,
}: {
  sessions: MentioningSession[];
  /** What is said when there are none. */
  empty: string;
}) {
  const { t } = useTranslation();
  const { openSession } = useNavigate();
  return (
    <section className={styles.part}>
      <h2>{t('person.sessionsHeading', { count: sessions.length })}</h2>
      {sessions.length === 0 ? (
        <p className="field-help">{empty}</p>
      ) : (
        <div>
          <InPieces items={sessions} height={28}>
            {(piece) => (
              <ul>
                {piece.map(({ sessionId, sessionTitle, mentionCount, startedAt }) => (
                  <li key={sessionId}>
                    <button
                      type="button"
                      className={styles.entry}
                      onClick={() => openSession(sessionId)}
                    >
                      <b>{sessionTitle}</b>
                      <span>
                        {t('person.mentionCount', { count: mentionCount })} · {formatDay(startedAt)}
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
