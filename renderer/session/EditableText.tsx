import { type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react';
import i18n from '../data/i18n';
import { useOnLeave } from '../data/useOnLeave';
import { FailureSentence } from '../parts/FailureSentence';
import { wordAtPoint } from '../parts/wordAtPoint';
import { cn } from '../ui/cn';
import { moveFocusOn } from '../ui/focus';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import styles from './EditableText.module.css';

/** As long as a double click may take, which picks a word instead. */
const PICK_DELAY_MS = 220;

/** A text that a click turns into its own editor. A save that fails keeps the editor open. */
export function EditableText({
  value,
  onSave,
  multiline = false,
  placeholder,
  emptyIcon,
  allowEmpty = false,
  maxLength,
  className,
  onPickWord,
}: {
  value: string;
  onSave: (next: string) => Promise<unknown>;
  multiline?: boolean;
  placeholder?: string;
  /** Stands for the placeholder until there is a text. */
  emptyIcon?: IconName;
  allowEmpty?: boolean;
  maxLength?: number;
  className?: string;
  /** A double or right click on a word corrects it. */
  onPickWord?: (word: string) => void;
}) {
  const [draft, setDraft] = useState<string | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  const saves = useRef(false);
  const [error, setError] = useState<unknown>(null);
  const text = useRef<HTMLSpanElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const begin = () => {
    timer.current = undefined;
    setError(null);
    setDraft(value);
  };
  const end = (takesFocus: boolean) => {
    setDraft(null);
    if (takesFocus) requestAnimationFrame(() => moveFocusOn(null, text.current));
  };
  const commit = async (takesFocus = false) => {
    if (draft === null || saves.current) return;
    if (draft === value || (!allowEmpty && !draft.trim())) return end(takesFocus);
    saves.current = true;
    setIsSaving(true);
    try {
      await onSave(draft);
      end(takesFocus);
    } catch (failure) {
      setError(failure);
    } finally {
      saves.current = false;
      setIsSaving(false);
    }
  };
  useOnLeave(commit);

  if (draft !== null) {
    return (
      <span className={cn(styles.editing, className)}>
        <textarea
          ref={focusAtEnd}
          className={styles.editor}
          rows={1}
          value={draft}
          maxLength={maxLength}
          placeholder={placeholder}
          aria-label={placeholder ?? value}
          readOnly={isSaving}
          onChange={({ target }) =>
            setDraft(multiline ? target.value : target.value.replace(/\s*\n\s*/g, ' '))
          }
          onBlur={() => void commit()}
          onKeyDown={(event) => {
            event.stopPropagation();
            if (event.key === 'Escape') {
              event.preventDefault();
              end(true);
            } else if (isCommit(event, multiline)) {
              event.preventDefault();
              void commit(true);
            }
          }}
        />
        {error !== null && (
          <span className={styles.error}>
            <FailureSentence of={error} />
          </span>
        )}
      </span>
    );
  }

  const pick = (event: MouseEvent) => {
    if (!onPickWord) return;
    event.preventDefault();
    clearTimeout(timer.current);
    timer.current = undefined;
    onPickWord(wordAtPoint(event.clientX, event.clientY));
  };
  const isIcon = !value && emptyIcon !== undefined;
  return (
    // biome-ignore lint/a11y/useSemanticElements: nobody can select the text of a button
    <span
      ref={text}
      role="button"
      tabIndex={0}
      className={cn('editable', !value && styles.empty, className)}
      title={
        isIcon ? placeholder : i18n.t(onPickWord ? 'editable.titleWithPick' : 'editable.title')
      }
      aria-label={isIcon ? placeholder : undefined}
      onClick={() => {
        // Whoever selects a part of the text doesn't want to change it.
        if (timer.current !== undefined || !getSelection()?.isCollapsed) return;
        if (onPickWord) timer.current = setTimeout(begin, PICK_DELAY_MS);
        else begin();
      }}
      onDoubleClick={pick}
      onContextMenu={onPickWord && pick}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' && event.key !== ' ') return;
        event.preventDefault();
        begin();
      }}
    >
      {isIcon ? <Icon name={emptyIcon} /> : value || placeholder}
    </span>
  );
}

/** Enter ends a line; a text of several lines takes it together with the command key. */
function isCommit({ key, ctrlKey, metaKey, nativeEvent }: KeyboardEvent, multiline: boolean) {
  return key === 'Enter' && !nativeEvent.isComposing && (!multiline || ctrlKey || metaKey);
}

function focusAtEnd(field: HTMLTextAreaElement | null): void {
  if (!field) return;
  field.focus();
  field.setSelectionRange(field.value.length, field.value.length);
}
