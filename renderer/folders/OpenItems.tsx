import { type ReactNode, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { SessionListItem } from '../../shared/records';
import { invoke } from '../data/bridge';
import { useNavigate } from '../data/navigation';
import { type Changes, sessionsBus } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { Icon } from '../ui/Icon';
import styles from './Overview.module.css';
import { groupBySession } from './sessionGroups';

/** Older sessions have nothing to say here. */
const SESSIONS_READ = 25;

interface Row {
  sessionId: string;
  sessionTitle: string;
  id: string;
  text: string;
}

/** What is still to be done, and what was decided, in the newest of these sessions. */
export function OpenItems({ items }: { items: SessionListItem[] }) {
  const { t } = useTranslation();
  const sessions = useMemo(
    () => items.slice(0, SESSIONS_READ).map(({ session: { id, title } }) => ({ id, title })),
    [items],
  );
  const ids = sessions.map(({ id }) => id);
  const { value } = useLoaded(ids.join(' '), () => readOpenItems(sessions), anyOf(ids));
  return (
    <div className={styles.open}>
      <Panel
        pen="task"
        title={t('workspace.outstandingTasks')}
        empty={t('workspace.nothingPending')}
        rows={value?.tasks}
      />
      <Panel
        pen="decision"
        title={t('workspace.decisions')}
        empty={t('workspace.noDecisions')}
        rows={value?.decisions}
      />
    </div>
  );
}

/** A session that can't be read has nothing to add. */
async function readOpenItems(sessions: { id: string; title: string }[]) {
  const read = await Promise.all(
    sessions.map(async ({ id: sessionId, title: sessionTitle }) => {
      const [tasks, decisions] = await Promise.all([
        invoke('tasks:get', { sessionId }).catch(() => ({ tasks: null })),
        invoke('decisions:get', { sessionId }).catch(() => ({ decisions: null })),
      ]);
      const row = (id: string, text: string): Row => ({ sessionId, sessionTitle, id, text });
      return {
        tasks: (tasks.tasks?.items ?? [])
          .filter(({ done }) => !done)
          .map(({ id, title }) => row(id, title)),
        decisions: (decisions.decisions?.items ?? []).map(({ id, text }) => row(id, text)),
      };
    }),
  );
  return {
    tasks: read.flatMap(({ tasks }) => tasks),
    decisions: read.flatMap(({ decisions }) => decisions),
  };
}

function anyOf(ids: string[]): Changes {
  return (readAgain) =>
    sessionsBus.subscribe((changed) => {
      if (changed === undefined || ids.includes(changed)) readAgain();
    });
}

function Panel({
  pen,
  title,
  empty,
  rows,
}: {
  pen: 'task' | 'decision';
  title: string;
  empty: ReactNode;
  rows: Row[] | undefined;
}) {
  const { t } = useTranslation();
  const { openSession } = useNavigate();
  return (
    <section className={`pen-${pen}`}>
      <header className={styles.head}>
        <h2>
          <span className="pen" />
          {title} {rows && <small>{rows.length}</small>}
        </h2>
      </header>
      {rows?.length === 0 && <p className={styles.nothing}>{empty}</p>}
      {[...groupBySession(rows ?? [])].map(([sessionId, group]) => (
        <details key={sessionId} open>
          <summary>
            <Icon name="chevron-right" />
            <button
              type="button"
              title={t('workspace.openMeeting')}
              onClick={(event) => {
                event.preventDefault();
                openSession(sessionId);
              }}
            >
              {group.title}
            </button>
            <span>{group.items.length}</span>
          </summary>
          {group.items.map(({ id, text }) => (
            <button
              type="button"
              key={id}
              className={styles.item}
              title={t('workspace.openNamed', { name: group.title })}
              onClick={() => openSession(sessionId)}
            >
              {text}
            </button>
          ))}
        </details>
      ))}
    </section>
  );
}
