import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { Session } from '../../shared/session';
import { invoke } from '../data/bridge';
import { formatSec } from '../data/format';
import { sessionsBus } from '../data/sessionsBus';
import { Checkbox } from '../ui/fields';
import { Icon } from '../ui/Icon';
import type { Contents } from './contents';
import { Missing, Part } from './Part';
import { useReading } from './work';

interface ListProps {
  session: Session;
  /** When an utterance was said, for items that name where they come from. */
  startSecOf: (utteranceId: string | undefined) => number | undefined;
  onJump: (sec: number) => void;
}

export function TaskList({
  session,
  stored,
  ...moments
}: ListProps & { stored: Contents['tasks'] }) {
  const { t } = useTranslation();
  const sessionId = session.id;
  const work = useReading(session, 'tasks');
  const items = stored?.tasks?.items;
  return (
    <Part
      title={t('session.tasks.title')}
      count={items?.length}
      pen="task"
      work={work}
      isThere={items !== undefined}
      className="pen-task"
    >
      {items?.length === 0 && (
        <p className="text-missing">{t('session.tasks.noneIdentifiedShort')}</p>
      )}
      {items?.map(({ id, title, notes, assignee, deadline, done = false, sources }) => (
        <Item
          key={id}
          title={title}
          note={notes}
          isDone={done}
          source={sources[0]}
          {...moments}
          check={
            <Checkbox
              checked={done}
              title={t(done ? 'session.taskRow.markNotDone' : 'session.taskRow.markDone')}
              aria-label={title}
              onChange={({ target }) =>
                saved(
                  invoke('tasks:update', {
                    sessionId,
                    taskId: id,
                    patch: { done: target.checked, reviewed: true },
                  }),
                )
              }
            />
          }
        >
          {assignee && (
            <span>
              <Icon name="user" />
              {assignee}
            </span>
          )}
          {deadline && (
            <span>
              <Icon name="calendar" />
              {deadline}
            </span>
          )}
        </Item>
      ))}
      {stored && !items && <NotGenerated work={work} busyKey="session.pipeline.step.tasks" />}
    </Part>
  );
}

export function DecisionList({
  session,
  stored,
  ...moments
}: ListProps & { stored: Contents['decisions'] }) {
  const { t } = useTranslation();
  const sessionId = session.id;
  const work = useReading(session, 'decisions');
  const items = stored?.decisions?.items;
  return (
    <Part
      title={t('session.decisions.title')}
      count={items?.length}
      pen="decision"
      work={work}
      isThere={items !== undefined}
      className="pen-decision"
    >
      {items?.length === 0 && (
        <p className="text-missing">{t('session.decisions.noneIdentifiedShort')}</p>
      )}
      {items?.map(({ id, text, rationale, reviewed, sources }) => (
        <Item
          key={id}
          title={text}
          note={rationale}
          source={sources[0]}
          {...moments}
          check={
            <Checkbox
              checked={reviewed}
              title={t(
                reviewed
                  ? 'session.overviewRow.markNotReviewed'
                  : 'session.overviewRow.markReviewed',
              )}
              aria-label={text}
              onChange={({ target }) =>
                saved(
                  invoke('decisions:update', {
                    sessionId,
                    decisionId: id,
                    patch: { reviewed: target.checked },
                  }),
                )
              }
            />
          }
        />
      ))}
      {stored && !items && <NotGenerated work={work} busyKey="session.pipeline.step.decisions" />}
    </Part>
  );
}

/** The lists show what is stored, so a change that failed takes itself back. */
function saved(change: Promise<unknown>): void {
  change.catch((error) => console.warn('[session] not saved:', error)).finally(sessionsBus.emit);
}

function NotGenerated({ work, busyKey }: { work: ReturnType<typeof useReading>; busyKey: string }) {
  const { t } = useTranslation();
  return (
    <Missing
      work={work}
      text={t('session.card.notGenerated')}
      busyText={t('session.pipeline.running', { label: t(busyKey) })}
      action={t('session.card.generate')}
    />
  );
}

function Item({
  title,
  note,
  isDone,
  source,
  startSecOf,
  onJump,
  check,
  children,
}: Omit<ListProps, 'session'> & {
  title: string;
  note?: string;
  isDone?: boolean;
  /** The utterance it was drawn from. */
  source?: string;
  check: ReactNode;
  children?: ReactNode;
}) {
  const { t } = useTranslation();
  const startSec = startSecOf(source);
  return (
    <div className="item" data-done={isDone || undefined}>
      {check}
      <p className="item-title">{title}</p>
      {note && <p className="item-note">{note}</p>}
      <div className="item-meta">
        {children}
        {startSec !== undefined && (
          <button
            type="button"
            title={t('session.overviewRow.jumpMoment')}
            onClick={() => onJump(startSec)}
          >
            {formatSec(startSec)}
          </button>
        )}
      </div>
    </div>
  );
}
