import { type ComponentProps, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChannelInput } from '../../shared/contracts';
import type { DecisionWire, TaskItemWire } from '../../shared/contracts/sessionItems';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import { messageOf } from '../../shared/messageOf';
import { invoke } from '../data/bridge';
import { FailureLine } from '../parts/FailureLine';
import { ToolButton } from '../parts/ToolButton';
import { workItemStartSec } from '../parts/workItemStartSec';
import { Checkbox } from '../ui/fields';
import { moveFocusOn } from '../ui/focus';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import { EditableText } from './EditableText';
import styles from './itemRows.module.css';
import { JumpButton } from './JumpButton';

export interface RowProps<Item> {
  sessionId: string;
  item: Item;
  transcript: TranscriptWire | null;
  onSeek: (sec: number) => void;
  /** Reads the list again. */
  onChanged: () => Promise<void>;
}

export function TaskRow({
  sessionId,
  item,
  transcript,
  onSeek,
  onChanged,
}: RowProps<TaskItemWire>) {
  const { t } = useTranslation();
  const { id: taskId, title, assignee, deadline, notes, done = false, reviewed } = item;
  const startSec = useStartSec(transcript, item, title, notes);
  const change = (patch: ChannelInput<'tasks:update'>['patch']) =>
    invoke('tasks:update', { sessionId, taskId, patch }).then(onChanged);
  const details: Detail[] = [
    {
      icon: 'user',
      text: assignee,
      name: t('session.taskRow.assignee'),
      maxLength: 256,
      onSave: (text) => change({ assignee: text || null }),
    },
    {
      icon: 'calendar',
      text: deadline,
      name: t('session.taskRow.deadline'),
      maxLength: 64,
      onSave: (text) => change({ deadline: text || null }),
    },
  ];
  return (
    <Item
      isDone={done}
      isReviewed={reviewed}
      check={{
        checked: done,
        title: t(done ? 'session.taskRow.markNotDone' : 'session.taskRow.markDone'),
        onChange: (isDone) => change({ done: isDone, reviewed: true }),
      }}
      title={{ text: title, maxLength: 1024, onSave: (title) => change({ title }) }}
      details={details}
      note={{
        icon: 'file-text',
        text: notes,
        name: t('session.taskRow.notes'),
        maxLength: 4096,
        onSave: (text) => change({ notes: text || null }),
      }}
      jump={{ sec: startSec, title: t('session.taskRow.jumpTask'), onSeek }}
      remove={{
        title: t('session.taskRow.delete'),
        onClick: () => invoke('tasks:delete', { sessionId, taskId }).then(onChanged),
      }}
    />
  );
}

export function DecisionRow({
  sessionId,
  item,
  transcript,
  onSeek,
  onChanged,
}: RowProps<DecisionWire>) {
  const { t } = useTranslation();
  const { id: decisionId, text, rationale, reviewed } = item;
  const startSec = useStartSec(transcript, item, text, rationale);
  const change = (patch: ChannelInput<'decisions:update'>['patch']) =>
    invoke('decisions:update', { sessionId, decisionId, patch }).then(onChanged);
  return (
    <Item
      isReviewed={reviewed}
      check={{
        checked: reviewed,
        title: t(
          reviewed ? 'session.overviewRow.markNotReviewed' : 'session.overviewRow.markReviewed',
        ),
        onChange: (isReviewed) => change({ reviewed: isReviewed }),
      }}
      title={{ text, maxLength: 2048, multiline: true, onSave: (text) => change({ text }) }}
      note={{
        icon: 'file-text',
        text: rationale,
        name: t('session.decisionRow.rationale'),
        maxLength: 4096,
        onSave: (text) => change({ rationale: text || null }),
      }}
      jump={{ sec: startSec, title: t('session.decisionRow.jumpDecision'), onSeek }}
      remove={{
        title: t('session.decisionRow.delete'),
        onClick: () => invoke('decisions:delete', { sessionId, decisionId }).then(onChanged),
      }}
    />
  );
}

/** When the item was spoken of. */
function useStartSec(
  transcript: TranscriptWire | null,
  { sources }: { sources: string[] },
  text: string,
  more = '',
): number | undefined {
  return useMemo(
    () => workItemStartSec(transcript, sources, [text, more]),
    [transcript, sources, text, more],
  );
}

/** A field of a row that may be empty: then it only shows while the row is used. */
interface Detail {
  icon: IconName;
  text: string | undefined;
  name: string;
  maxLength: number;
  onSave: (text: string) => Promise<void>;
}

function Item({
  isDone,
  isReviewed,
  check,
  title,
  details = [],
  note,
  jump,
  remove,
}: {
  isDone?: boolean;
  isReviewed: boolean;
  check: { checked: boolean; title: string; onChange: (checked: boolean) => Promise<void> };
  title: {
    text: string;
    maxLength: number;
    multiline?: boolean;
    onSave: (text: string) => Promise<void>;
  };
  details?: Detail[];
  note: Detail;
  jump: ComponentProps<typeof JumpButton>;
  remove: { title: string; onClick: () => Promise<void> };
}) {
  const [error, setError] = useState<string | null>(null);
  // A tick answers at once; the stored one follows.
  const [ticked, setTicked] = useState<boolean | null>(null);
  const attempt = (change: Promise<void>) => {
    setError(null);
    change.catch((failure) => setError(messageOf(failure))).finally(() => setTicked(null));
  };
  const { text, ...titleProps } = title;
  const row = useRef<HTMLDivElement>(null);
  const removeRow = async () => {
    const next = row.current?.nextElementSibling ?? row.current?.previousElementSibling;
    await remove.onClick();
    moveFocusOn(row.current, next?.querySelector('input'));
  };
  // A task is told by who and when, a decision by its reason: that comes first.
  const noteText = note.text && (
    <p className={styles.note}>
      <EditableText
        value={note.text}
        multiline
        allowEmpty
        maxLength={note.maxLength}
        placeholder={note.name}
        onSave={note.onSave}
      />
    </p>
  );
  const empty = [...details, note].filter((detail) => !detail.text);
  return (
    <div
      ref={row}
      className={styles.item}
      data-done={(isDone !== undefined && (ticked ?? isDone)) || undefined}
      data-reviewed={isReviewed || undefined}
    >
      <Checkbox
        checked={ticked ?? check.checked}
        title={check.title}
        aria-label={text}
        onChange={({ target }) => {
          setTicked(target.checked);
          attempt(check.onChange(target.checked));
        }}
      />
      <p className={styles.title}>
        <EditableText value={text} {...titleProps} />
      </p>
      <ToolButton
        icon="x"
        className={styles.delete}
        title={remove.title}
        onClick={() => attempt(removeRow())}
      />
      {details.length === 0 && noteText}
      <div className={styles.meta}>
        {details
          .filter((detail) => detail.text)
          .map((detail) => (
            <DetailText key={detail.name} {...detail} />
          ))}
        <JumpButton {...jump} />
        {empty.length > 0 && (
          <span className={styles.empty}>
            {empty.map((detail) => (
              <DetailText key={detail.name} {...detail} isLong={detail === note} />
            ))}
          </span>
        )}
      </div>
      {details.length > 0 && noteText}
      {error && <FailureLine of={error} />}
    </div>
  );
}

function DetailText({ icon, text, name, isLong, ...props }: Detail & { isLong?: boolean }) {
  return (
    <span className={styles.detail}>
      {text && <Icon name={icon} />}
      <EditableText
        value={text ?? ''}
        placeholder={name}
        emptyIcon={icon}
        allowEmpty
        multiline={isLong}
        {...props}
      />
    </span>
  );
}

/** An item of a reading or translation that can only be read. */
export function ReadOnlyWorkItem({ title, body }: { title: string; body?: string }) {
  return (
    <div className={styles.readOnly}>
      <p className={styles.title}>{title}</p>
      {body && <p className={styles.note}>{body}</p>}
    </div>
  );
}
