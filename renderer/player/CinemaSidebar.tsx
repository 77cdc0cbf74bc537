import { memo, type ReactNode, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { TaskItemWire } from '../../shared/contracts/sessionItems';
import { invoke } from '../data/bridge';
import { formatElapsed } from '../data/format';
import { AddItemForm } from '../parts/AddItemForm';
import { FailureLine } from '../parts/FailureLine';
import { MarkdownView } from '../parts/MarkdownView';
import { Checkbox } from '../ui/fields';
import styles from './cinema.module.css';
import { InlineTranscriptList } from './InlineTranscriptList';
import { NotesPane } from './NotesPane';
import type { CinemaProps } from './SessionCinema';

export const SIDEBAR_TABS = ['work', 'transcript', 'summary'] as const;
export type SidebarTab = (typeof SIDEBAR_TABS)[number];

/** What is read, ticked and written beside the picture. */
export function CinemaSidebar({ tab, ...props }: CinemaProps & { tab: SidebarTab }) {
  const { t } = useTranslation();
  const { transcript, timeline, texts, clock, onCorrectWord } = props;
  return (
    <aside className={styles.side} aria-label={t(`review.cinema.tab.${tab}`)}>
      {tab === 'work' && <WorkPane {...props} />}
      {tab === 'transcript' &&
        (transcript?.utterances.length ? (
          <InlineTranscriptList
            className={styles.said}
            roomAbovePx={80}
            transcript={transcript}
            currentIndex={timeline.utteranceIndex}
            onJump={clock.seekAndPlay}
            onCorrectWord={onCorrectWord}
          />
        ) : (
          <p className={styles.nothing}>{t('review.transcript.empty')}</p>
        ))}
      {tab === 'summary' && <SummaryPane text={texts.summary} />}
    </aside>
  );
}

const SummaryPane = memo(function SummaryPane({ text }: { text: string | null }) {
  const { t } = useTranslation();
  return (
    <div className={styles.panes}>
      <section>
        <header>
          <h2>
            <span className="pen pen-summary" />
            {t('kind.summary')}
          </h2>
        </header>
        {text ? <MarkdownView source={text} /> : <p>{t('review.summary.empty')}</p>}
      </section>
    </div>
  );
});

/** An item this near to the playhead is being spoken of. */
const NOW_SEC = 1.5;

function WorkPane({ sessionId, clock, transcript, texts }: CinemaProps) {
  const { t } = useTranslation();
  const { tasks, decisions, canEdit, onChanged } = texts;
  const startSecOf = useMemo(
    () => new Map(transcript?.utterances.map(({ id, startSec }) => [id, startSec])),
    [transcript],
  );
  const momentOf = ({ sources: [first = ''] }: { sources: string[] }) => {
    const startSec = startSecOf.get(first);
    const isNow = startSec !== undefined && Math.abs(startSec - clock.sec) < NOW_SEC;
    return { startSec, isNow, onPlay: clock.seekAndPlay };
  };
  return (
    <div className={styles.panes}>
      <NotesPane notes={texts.notes} />
      <ListPane pen="task" title={t('review.work.tasksTitle')} count={tasks.length}>
        {tasks.map((task) => (
          <TaskRow key={task.id} {...{ sessionId, task, canEdit, onChanged }} {...momentOf(task)} />
        ))}
        {tasks.length === 0 && canEdit && <p>{t('review.work.tasksEmpty')}</p>}
        {canEdit && (
          <AddItemForm
            placeholder={t('review.work.addTaskPlaceholder')}
            maxLength={1024}
            onAdd={async (title) => {
              await invoke('tasks:add', { sessionId, title });
              void onChanged();
            }}
          />
        )}
      </ListPane>
      <ListPane pen="decision" title={t('review.work.decisionsTitle')} count={decisions.length}>
        {decisions.map((decision) => (
          <div
            key={decision.id}
            className={styles.work}
            data-now={momentOf(decision).isNow || undefined}
          >
            <Moment
              {...momentOf(decision)}
              text={decision.text}
              details={[decision.reviewed && t('review.work.reviewed')]}
            />
          </div>
        ))}
        {decisions.length === 0 && <p>{t('review.work.decisionsEmpty')}</p>}
      </ListPane>
    </div>
  );
}

function ListPane({
  pen,
  title,
  count,
  children,
}: {
  pen: 'task' | 'decision';
  title: string;
  count: number;
  children: ReactNode;
}) {
  return (
    <section>
      <header>
        <h2>
          <span className={`pen pen-${pen}`} />
          {title}
          {count > 0 && <small>{count}</small>}
        </h2>
      </header>
      {children}
    </section>
  );
}

interface MomentProps {
  startSec: number | undefined;
  isNow: boolean;
  onPlay: (sec: number) => void;
}

const TaskRow = memo(function TaskRow({
  sessionId,
  task,
  canEdit,
  onChanged,
  ...moment
}: {
  sessionId: string;
  task: TaskItemWire;
  canEdit: boolean;
  onChanged: () => Promise<void>;
} & MomentProps) {
  const { t } = useTranslation();
  const { id: taskId, title, assignee, deadline } = task;
  const [failure, setFailure] = useState<unknown>(null);
  // A tick answers at once; the stored one follows.
  const [ticked, setTicked] = useState<boolean | null>(null);
  const isDone = ticked ?? task.done ?? false;
  const tick = async (done: boolean) => {
    setTicked(done);
    setFailure(null);
    try {
      await invoke('tasks:update', { sessionId, taskId, patch: { done, reviewed: true } });
      await onChanged();
    } catch (error) {
      setFailure(error);
    }
    setTicked(null);
  };
  return (
    <div
      className={styles.work}
      data-done={isDone || undefined}
      data-now={(moment.isNow && !isDone) || undefined}
    >
      <Checkbox
        checked={isDone}
        disabled={!canEdit}
        title={t(isDone ? 'review.work.markNotDone' : 'review.work.markDone')}
        aria-label={title}
        onChange={({ target }) => void tick(target.checked)}
      />
      <Moment {...moment} text={title} details={[assignee, deadline]} />
      {Boolean(failure) && <FailureLine of={failure} />}
    </div>
  );
});

/** Leads to where it was said. */
function Moment({
  startSec,
  onPlay,
  text,
  details,
}: MomentProps & { text: string; details: (string | false | undefined)[] }) {
  const { t } = useTranslation();
  const isKnown = startSec !== undefined;
  return (
    <button
      type="button"
      disabled={!isKnown}
      title={t(isKnown ? 'review.work.jumpToSource' : 'review.work.noSource')}
      onClick={() => isKnown && onPlay(startSec)}
    >
      <b>{text}</b>
      <small>
        {isKnown && <span>▶ {formatElapsed(startSec)}</span>}
        {details.map((detail) => detail && <span key={detail}>{detail}</span>)}
      </small>
    </button>
  );
}
