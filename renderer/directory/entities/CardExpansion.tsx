import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { formatDay } from '../../data/format';
import { useNavigate } from '../../data/navigation';
import { useLoaded } from '../../data/useLoaded';
import { FailureLine } from '../../parts/FailureLine';
import shared from '../directory.module.css';
import { type EntityRef, readProfile } from '../entries';
import { Acquaintance } from '../relations/Acquaintances';
import relations from '../relations/relations.module.css';
import { useRelationTypes, verbsOf } from '../relations/relationTypes';
import styles from './cards.module.css';
import { changesOfDirectory } from './useEntityDirectory';

const MOST_PEOPLE = 12;
const MOST_SESSIONS = 3;

/** A project's page in small, inside its card. */
export function CardExpansion({
  project: { kind, id, name },
  onLink,
}: {
  project: EntityRef;
  onLink: (person: EntityRef) => void;
}) {
  const { t } = useTranslation();
  const { openEntity, openSession } = useNavigate();
  const { types } = useRelationTypes();
  const { value, error } = useLoaded(id, () => readProfile(kind, id), changesOfDirectory);
  if (error) return <FailureLine of={error} />;
  if (!value) return <p className="field-help page-loading">{t('common.loading')}</p>;

  const { relations: linked, coMeetingPeople, sessions } = value;
  const related = new Set(linked.map((one) => `${one.otherKind} ${one.otherId}`));
  const unlinked = coMeetingPeople.filter(({ personId }) => !related.has(`person ${personId}`));
  if (linked.length + unlinked.length + sessions.length === 0) {
    return <p className={styles.nothing}>{t('entity.expansion.empty', { name })}</p>;
  }
  return (
    <section className={styles.expansion}>
      {linked.length > 0 && (
        <>
          <h2>{t('entity.expansion.linked')}</h2>
          <ul className={relations.acquaintances}>
            {linked.map((one) => (
              <Acquaintance
                key={one.relation.id}
                name={one.otherName}
                photo={one.otherImage}
                fact={
                  one.relation.properties?.role ||
                  verbsOf(
                    one,
                    types.find((type) => type.id === one.relation.type),
                  ).verb
                }
                onOpen={() => openEntity(one.otherKind, one.otherId)}
              />
            ))}
          </ul>
        </>
      )}
      {unlinked.length > 0 && (
        <>
          <h2>{t('entity.expansion.coMeetingUnlinked')}</h2>
          <ul className={relations.acquaintances}>
            {unlinked.slice(0, MOST_PEOPLE).map(({ personId, name, photo, sharedSessions }) => (
              <Acquaintance
                key={personId}
                name={name}
                photo={photo}
                fact={`${sharedSessions}×`}
                onOpen={() => openEntity('person', personId)}
                onLink={() => onLink({ kind: 'person', id: personId, name })}
              />
            ))}
            <More count={unlinked.length - MOST_PEOPLE} />
          </ul>
        </>
      )}
      {sessions.length > 0 && (
        <>
          <h2>{t('entity.expansion.recentSessions')}</h2>
          <ul>
            {sessions.slice(0, MOST_SESSIONS).map(({ sessionId, sessionTitle, startedAt }) => (
              <li key={sessionId}>
                <button
                  type="button"
                  className={shared.entry}
                  onClick={() => openSession(sessionId)}
                >
                  <b>{sessionTitle}</b>
                  <span>{formatDay(startedAt, { month: 'short', day: 'numeric' })}</span>
                </button>
              </li>
            ))}
            <More count={sessions.length - MOST_SESSIONS} />
          </ul>
        </>
      )}
    </section>
  );
}

function More({ count }: { count: number }): ReactNode {
  const { t } = useTranslation();
  return count > 0 && <li className={styles.more}>{t('entity.expansion.more', { count })}</li>;
}
