import { type MouseEvent, type ReactNode, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { TranscriptWire } from '../../../shared/contracts/transcription';
import type { GenericArtifactItemWire } from '../../../shared/records';
import type { TextKey } from '../../../shared/translations';
import { FailureLine } from '../../parts/FailureLine';
import { ToolButton } from '../../parts/ToolButton';
import { workItemStartSec } from '../../parts/workItemStartSec';
import { cn } from '../../ui/cn';
import { moveFocusOn } from '../../ui/focus';
import { EditableText } from '../EditableText';
import { JumpButton } from '../JumpButton';
import { OverviewCard } from '../OverviewCard';
import { RegenButton } from '../RegenButton';
import styles from './legal.module.css';

const MOST_TEXT = 4096;

/** The frame of one kind of case item. Without `rows` nobody knows yet whether there are any. */
export function LegalCard({
  title,
  accent,
  rows,
  failure,
  generating,
  onRegenerate,
  banner,
  children,
}: {
  title: string;
  accent: 'summary' | 'task' | 'decision' | 'mention';
  /** Null: none were generated. */
  rows: GenericArtifactItemWire[] | null | undefined;
  failure: string | undefined;
  generating: boolean;
  onRegenerate: () => void;
  banner?: string;
  children: ReactNode;
}) {
  const { t } = useTranslation();
  if (rows === undefined && !failure) return null;
  return (
    <OverviewCard
      title={title}
      accent={accent}
      count={rows?.length ?? null}
      emptyHint={t('session.legal.noneFound')}
      isBusy={generating}
      onMissing={rows === null ? onRegenerate : null}
      headerAction={
        rows && <RegenButton busy={generating} hasItems={rows.length > 0} onClick={onRegenerate} />
      }
    >
      {failure && !generating && <FailureLine of={failure} />}
      {rows && banner && <p className={styles.guard}>{banner}</p>}
      {children}
    </OverviewCard>
  );
}

export function LegalGroupHeading({ label, count }: { label: string; count: number }) {
  return (
    <h3 className={styles.group}>
      {label} <small>{count}</small>
    </h3>
  );
}

/** Something that can be done with a row. */
export interface LegalRowVerb {
  label: TextKey;
  hint?: TextKey;
  /** It isn't what the row waits for. */
  isQuiet?: boolean;
  /** The row isn't in its place any more afterwards. */
  takesAway?: boolean;
  run: () => Promise<unknown>;
}

/** One point of a case. Left of the margin line it reads as text, right of it as work. */
export function LegalItemRow({
  item,
  transcript,
  text,
  date,
  word,
  detail,
  verbs,
  isWork,
  onSeek,
  onSaveText,
  onRemove,
}: {
  item: GenericArtifactItemWire;
  transcript: TranscriptWire | null;
  text: string;
  /** Undefined where no row of the card has one. */
  date: string | undefined;
  word: { label: string; tone: string } | null;
  detail: string | null;
  verbs: LegalRowVerb[];
  isWork: boolean;
  onSeek: (sec: number) => void;
  onSaveText: (text: string) => Promise<unknown>;
  /** Null where a verb takes the row away. */
  onRemove: (() => Promise<unknown>) | null;
}) {
  const { t } = useTranslation();
  const row = useRef<HTMLDivElement>(null);
  const [failure, setFailure] = useState<unknown>(null);
  const startSec = useMemo(
    () => workItemStartSec(transcript, item.sources ?? [], Object.values(item.fields)),
    [transcript, item],
  );
  /** The pressed button goes with what it did, so the keyboard goes on at the row, or at the next. */
  const press = async (run: () => Promise<unknown>, takesAway: boolean, event: MouseEvent) => {
    const place = takesAway ? neighbourOf(row.current) : row.current;
    const isByKey = event.detail === 0;
    setFailure(null);
    try {
      await run();
      if (isByKey) moveFocusOn(row.current, place?.querySelector<HTMLElement>('[role=button]'));
    } catch (failure) {
      setFailure(failure);
    }
  };
  const shownWord = word && <span className={cn('word', word.tone)}>{word.label}</span>;
  return (
    <div
      ref={row}
      className={styles.point}
      data-dated={date !== undefined || undefined}
      data-work={isWork || undefined}
    >
      {date !== undefined && <b>{date.trim() && `${date} —`}</b>}
      <p>
        <EditableText value={text} maxLength={MOST_TEXT} onSave={onSaveText} />
      </p>
      {!isWork && shownWord}
      <div className={styles.detail}>
        {isWork && shownWord}
        {detail && <span>{detail}</span>}
        <JumpButton sec={startSec} title={t('session.legal.jumpToSource')} onSeek={onSeek} />
        {verbs.map(({ label, hint, isQuiet, takesAway = false, run }) => (
          <button
            type="button"
            key={label}
            className={styles.verb}
            data-quiet={isQuiet || undefined}
            title={hint && t(hint)}
            onClick={(event) => void press(run, takesAway, event)}
          >
            {t(label)}
          </button>
        ))}
      </div>
      {onRemove && (
        <ToolButton
          icon="x"
          className={styles.remove}
          title={t('session.legal.remove')}
          onClick={(event) => void press(onRemove, true, event)}
        />
      )}
      {Boolean(failure) && <FailureLine of={failure} />}
    </div>
  );
}

function neighbourOf(row: HTMLElement | null): Element | undefined {
  const rows = [...(row?.closest('section')?.querySelectorAll(`.${styles.point}`) ?? [])];
  const at = rows.indexOf(row!);
  return rows[at + 1] ?? rows[at - 1];
}
