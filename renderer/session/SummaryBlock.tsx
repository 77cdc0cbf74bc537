import { type MouseEvent, useDeferredValue, useEffect, useId, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { CopyButton } from '../parts/CopyButton';
import { FailureLine } from '../parts/FailureLine';
import { MarkdownView } from '../parts/MarkdownView';
import { toPlainText } from '../parts/plainText';
import { ToolButton } from '../parts/ToolButton';
import { wordAtPoint } from '../parts/wordAtPoint';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { Textarea } from '../ui/fields';
import type { SaveState } from './delayedSave';
import { type Eta, EtaBar } from './EtaBar';
import { RegenButton } from './RegenButton';
import { RichSummaryEditor } from './RichSummaryEditor';
import styles from './SummaryBlock.module.css';
import sessionStyles from './session.module.css';
import { TextHead } from './TextHead';

type Mode = 'rendered' | 'raw';

/** The summary of a meeting. While a new one is written, it grows where it will stand. */
export function SummaryBlock({
  summary,
  streaming,
  isBusy,
  error,
  eta,
  saving,
  onSummarize,
  onChange,
  onCorrectWord,
}: {
  summary: string | null;
  /** What the language model has written so far. */
  streaming: string;
  isBusy: boolean;
  error: string | null;
  eta: Eta | null;
  saving: SaveState;
  /** Null where nothing may be made anew. */
  onSummarize: (() => void) | null;
  /** Null for a text that can only be read. */
  onChange: ((text: string) => void) | null;
  onCorrectWord: ((word: string) => void) | null;
}) {
  const { t } = useTranslation();
  const titleId = useId();
  const [mode, setMode] = useState<Mode>('rendered');
  const [isEditing, setIsEditing] = useState(false);
  const written = useDeferredValue(streaming);
  const canEdit = onChange !== null && summary !== null && !isBusy;
  useEffect(() => {
    if (!canEdit) setIsEditing(false);
  }, [canEdit]);
  // The focus goes back to where the editing began.
  const editButton = useRef<HTMLButtonElement>(null);
  const finish = () => {
    flushSync(() => setIsEditing(false));
    editButton.current?.focus();
  };

  return (
    <section id="artifact-summary" aria-labelledby={titleId} aria-busy={isBusy}>
      <TextHead id={titleId} title={t('session.summaryPanel.label')} pen="summary">
        {isEditing && <SaveStatus state={saving} />}
        {canEdit && !isEditing && (
          <ToolButton
            ref={editButton}
            icon="pen"
            title={t('session.summaryPanel.editSummary')}
            onClick={() => setIsEditing(true)}
          />
        )}
        {isEditing && (
          <Button
            variant="neutral"
            size="xs"
            title={t('session.summaryPanel.doneEditing')}
            onClick={finish}
          >
            {t('session.summaryPanel.done')}
          </Button>
        )}
        {summary && onSummarize && <RegenButton busy={isBusy} hasItems onClick={onSummarize} />}
        {summary && (
          <>
            <CopyButton
              getText={() => (mode === 'raw' ? summary : toPlainText(summary))}
              title={t(
                mode === 'raw'
                  ? 'session.summaryPanel.copyMarkdown'
                  : 'session.summaryPanel.copyPlain',
              )}
            />
            <ModeSwitch mode={mode} isEditing={isEditing} onChange={setMode} />
          </>
        )}
      </TextHead>

      {isBusy && eta && (
        <div className={sessionStyles.progress}>
          <EtaBar eta={eta} />
        </div>
      )}
      {error && !isBusy && <FailureLine of={error} />}
      {typeof saving === 'object' && <FailureLine of={saving.error} />}
      {written && <MarkdownView source={written} className={styles.writing} />}
      {summary || isEditing ? (
        <div className={cn(written && styles.replaced)}>
          {isEditing && onChange ? (
            <Editor mode={mode} text={summary ?? ''} onChange={onChange} />
          ) : (
            <Text mode={mode} text={summary ?? ''} onCorrectWord={onCorrectWord} />
          )}
        </div>
      ) : (
        !isBusy &&
        !written &&
        onSummarize && (
          <div className={sessionStyles.missing}>
            <p>{t('session.summarize.noSummary')}</p>
            <Button variant="neutral" size="sm" onClick={onSummarize}>
              {t('session.summarize.summarizeThisMeeting')}
            </Button>
          </div>
        )
      )}
    </section>
  );
}

function Editor({
  mode,
  text,
  onChange,
}: {
  mode: Mode;
  text: string;
  onChange: (text: string) => void;
}) {
  const { t } = useTranslation();
  if (mode === 'rendered') return <RichSummaryEditor initialMarkdown={text} onChange={onChange} />;
  return (
    <Textarea
      className={styles.source}
      value={text}
      spellCheck={false}
      autoFocus
      aria-label={t('session.summaryPanel.editRawMarkdown')}
      onChange={({ target }) => onChange(target.value)}
    />
  );
}

function Text({
  mode,
  text,
  onCorrectWord,
}: {
  mode: Mode;
  text: string;
  onCorrectWord: ((word: string) => void) | null;
}) {
  const { t } = useTranslation();
  if (mode === 'raw') return <pre className={styles.source}>{text}</pre>;
  if (!onCorrectWord) return <MarkdownView source={text} />;
  const pick = (event: MouseEvent) => {
    event.preventDefault();
    onCorrectWord(wordAtPoint(event.clientX, event.clientY));
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a short way; the Edit tab has a button for it
    <div title={t('session.summaryPanel.pickWordHint')} onDoubleClick={pick} onContextMenu={pick}>
      <MarkdownView source={text} />
    </div>
  );
}

function ModeSwitch({
  mode,
  isEditing,
  onChange,
}: {
  mode: Mode;
  isEditing: boolean;
  onChange: (mode: Mode) => void;
}) {
  const { t } = useTranslation();
  const choices = isEditing
    ? ([
        ['rendered', 'session.summaryPanel.normal', 'session.summaryPanel.editNormal'],
        ['raw', 'session.summaryPanel.markdown', 'session.summaryPanel.editRawMarkdown'],
      ] as const)
    : ([
        ['rendered', 'session.summaryPanel.rendered', 'session.summaryPanel.formattedView'],
        ['raw', 'session.summaryPanel.markdown', 'session.summaryPanel.markdownSource'],
      ] as const);
  return (
    <span className={`wordswitch ${styles.modes}`}>
      {choices.map(([choice, label, title]) => (
        <button
          type="button"
          key={choice}
          aria-pressed={mode === choice}
          title={t(title)}
          onClick={() => onChange(choice)}
        >
          <span className="sentence">{t(label)}</span>
        </button>
      ))}
    </span>
  );
}

function SaveStatus({ state }: { state: SaveState }) {
  const { t } = useTranslation();
  return (
    <span role="status" className={styles.saving}>
      {(state === 'saving' || state === 'saved') && t(`session.summaryPanel.${state}`)}
    </span>
  );
}
