import { useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { messageOf } from '../../../shared/messageOf';
import { invoke } from '../../data/bridge';
import { useOnLeave } from '../../data/useOnLeave';
import { FailureLine } from '../../parts/FailureLine';
import { Label, Textarea } from '../../ui/fields';
import type { ReviewCard } from './review';
import styles from './review.module.css';

/** The user's own note on a card. It is kept when it is left, in whatever way. */
export function CardNote({
  card: { sessionId, itemKey, note = '' },
  autoFocus = false,
  onFocus,
  onSaved,
  onDone,
}: {
  card: ReviewCard;
  autoFocus?: boolean;
  onFocus?: () => void;
  onSaved?: (note: string) => void;
  /** It was left empty. */
  onDone: () => void;
}) {
  const { t } = useTranslation();
  const id = useId();
  const [text, setText] = useState(note);
  const [error, setError] = useState<string | null>(null);
  const kept = useRef(note.trim());

  const save = async () => {
    const typed = text.trim();
    const before = kept.current;
    if (typed === before || !sessionId || !itemKey) return;
    kept.current = typed;
    onSaved?.(typed);
    try {
      await invoke('study:setCardNote', { sessionId, itemKey, note: typed });
      setError(null);
    } catch (failure) {
      // The next time it is left, it is tried again.
      if (kept.current === typed) kept.current = before;
      setError(messageOf(failure));
    }
  };
  useOnLeave(save);

  const leave = () => {
    void save();
    if (text.trim()) return;
    // What is being pressed must not move away from under the pointer.
    if (document.querySelector('button:active')) {
      window.addEventListener('pointerup', () => setTimeout(onDone), { once: true });
    } else onDone();
  };
  return (
    <div className={styles.note}>
      <Label htmlFor={id}>{t('study.flashcardReview.note')}</Label>
      <Textarea
        id={id}
        rows={4}
        value={text}
        autoFocus={autoFocus}
        placeholder={t('study.flashcardReview.notePlaceholder')}
        onChange={({ target }) => setText(target.value)}
        onFocus={({ target }) => {
          target.scrollIntoView({ block: 'nearest' });
          onFocus?.();
        }}
        onBlur={leave}
      />
      {error && <FailureLine of={error} />}
    </div>
  );
}
