import { type FormEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { DecisionWire, TaskItemWire } from '../../shared/contracts/sessionItems';
import type { Session, Space } from '../../shared/session';
import { invoke } from '../data/bridge';
import { useNavigate } from '../data/navigation';
import { oneSession, sessionsBus } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { MarkdownView } from '../parts/MarkdownView';
import { PersonChip } from '../parts/PersonChip';
import { Button } from '../ui/Button';
import { Input } from '../ui/fields';
import styles from './MeetingPreview.module.css';

/** One session beside the list: who was there, what came of it, and its tasks to tick off. */
export function MeetingPreview({
  session: { id: sessionId, title },
  space,
  onClose,
}: {
  session: Session;
  space: Space;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const { openSession } = useNavigate();
  const { value } = useLoaded(sessionId, () => readPreview(sessionId), oneSession(sessionId));
  const isStudy = space === 'study';
  const loading = value ? null : t('common.loading');
  // In a narrow window it stands below a long list.
  const top = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    top.current?.scrollIntoView({ block: 'nearest' });
  }, []);
  return (
    <div className={styles.preview}>
      <button type="button" ref={top} className={styles.back} onClick={onClose}>
        {t(isStudy ? 'workspace.backToSessions' : 'workspace.allTasksDecisions')}
      </button>
      <header>
        <h2>{title}</h2>
        <Button variant="neutral" size="sm" onClick={() => openSession(sessionId)}>
          {t(isStudy ? 'preview.openSession' : 'preview.openMeeting')}
        </Button>
      </header>
      <Part title={t('preview.people')} count={value?.people.length}>
        <p className={styles.people}>
          {value?.people.map(({ id, name, photoFile }) => (
            <PersonChip key={id} name={name} photoFile={photoFile} />
          ))}
          {!value?.people.length && (loading ?? t('preview.noPeople'))}
        </p>
      </Part>
      <Part pen="summary" title={t('preview.summary')}>
        {value?.summary?.trim() ? (
          <MarkdownView source={value.summary} />
        ) : (
          <p>{loading ?? t('preview.noSummary')}</p>
        )}
      </Part>
      {!isStudy && (
        <>
          <Part pen="task" title={t('preview.tasks')} count={value?.tasks.length}>
            {value?.tasks.map((task) => (
              <Task key={task.id} sessionId={sessionId} task={task} />
            ))}
            {value?.tasks.length === 0 && <p>{t('preview.noTasks')}</p>}
            <AddTask sessionId={sessionId} />
          </Part>
          <Part pen="decision" title={t('preview.decisions')} count={value?.decisions.length}>
            {value?.decisions.map(({ id, text, rationale }) => (
              <p key={id} className={styles.decision}>
                {text}
                {rationale && <small>{rationale}</small>}
              </p>
            ))}
            {!value?.decisions.length && <p>{loading ?? t('preview.noDecisions')}</p>}
          </Part>
        </>
      )}
    </div>
  );
}

interface Preview {
  people: { id: string; name: string; photoFile?: string }[];
  summary: string | null;
  tasks: TaskItemWire[];
  decisions: DecisionWire[];
}

/** What can't be read is left out; the rest is shown. */
async function readPreview(sessionId: string): Promise<Preview> {
  const [mentions, directory, summary, tasks, decisions] = await Promise.all([
    invoke('mentions:get', { sessionId }).catch(() => null),
    invoke('people:list', {}).catch(() => null),
    invoke('summary:get', { sessionId }).catch(() => null),
    invoke('tasks:get', { sessionId }).catch(() => null),
    invoke('decisions:get', { sessionId }).catch(() => null),
  ]);
  const known = new Map(directory?.people.map((person) => [person.id, person]));
  const people = new Map<string, Preview['people'][number]>();
  for (const { kind, dismissed, personId: id, name } of mentions?.mentions?.items ?? []) {
    if (kind !== 'person' || dismissed || !id || people.has(id)) continue;
    people.set(id, known.get(id) ?? { id, name });
  }
  return {
    people: [...people.values()],
    summary: summary?.text ?? null,
    tasks: tasks?.tasks?.items ?? [],
    decisions: decisions?.decisions?.items ?? [],
  };
}

function Part({
  pen,
  title,
  count,
  children,
}: {
  pen?: 'summary' | 'task' | 'decision';
  title: string;
  count?: number;
  children: ReactNode;
}) {
  return (
    <section className={pen && `pen-${pen}`}>
      <h3>
        {pen && <span className="pen" />}
        {title} {count !== undefined && <small>{count}</small>}
      </h3>
      {children}
    </section>
  );
}

/** Shows the tick at once, and takes it back when it can't be stored. */
function Task({ sessionId, task }: { sessionId: string; task: TaskItemWire }) {
  const [wanted, setWanted] = useState<boolean | null>(null);
  const [failure, setFailure] = useState<unknown>(null);
  const isDone = Boolean(task.done);
  const done = wanted ?? isDone;
  // Once it is stored, later changes from elsewhere count again.
  useEffect(() => setWanted((last) => (last === isDone ? null : last)), [isDone]);
  const tick = async () => {
    setWanted(!done);
    setFailure(null);
    try {
      await invoke('tasks:update', { sessionId, taskId: task.id, patch: { done: !done } });
      sessionsBus.emit(sessionId);
    } catch (error) {
      setWanted(null);
      setFailure(error);
    }
  };
  return (
    <>
      <label className={styles.task} data-done={done || undefined}>
        <input data-slot="checkbox" type="checkbox" checked={done} onChange={() => void tick()} />
        <span>
          {task.title}
          {task.assignee && <small> · {task.assignee}</small>}
        </span>
      </label>
      {Boolean(failure) && <FailureLine of={failure} />}
    </>
  );
}

function AddTask({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  const [text, setText] = useState('');
  const [failure, setFailure] = useState<unknown>(null);
  const add = async (event: FormEvent) => {
    event.preventDefault();
    const title = text.trim();
    if (!title) return;
    setText('');
    setFailure(null);
    try {
      await invoke('tasks:add', { sessionId, title });
    } catch (error) {
      setText(title);
      setFailure(error);
      return;
    }
    sessionsBus.emit(sessionId);
  };
  return (
    <>
      <form className={styles.add} onSubmit={add}>
        <Input
          value={text}
          maxLength={1024}
          placeholder={t('preview.addTaskPlaceholder')}
          aria-label={t('preview.addTaskPlaceholder')}
          onChange={({ target }) => setText(target.value)}
        />
        <Button type="submit" variant="ghost" size="sm" disabled={!text.trim()}>
          {t('common.add')}
        </Button>
      </form>
      {Boolean(failure) && <FailureLine of={failure} />}
    </>
  );
}
