import { memo, useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { useLatest } from '../data/useLatest';
import { FailureLine } from '../parts/FailureLine';
import styles from './cinema.module.css';

/** The free notes on a session, as its page holds them: whoever edits them there sees the same text. */
export interface SessionNotes {
  /** Null until they have been read: what is typed earlier would replace them. */
  text: string | null;
  saving: 'idle' | 'saving' | 'saved' | { error: string };
  error: string | undefined;
  edit: (text: string) => void;
  /** Stores what was typed without waiting any longer. */
  save: () => void;
}

const MOST_CHARACTERS = 262_144;

export const NotesPane = memo(function NotesPane({ notes }: { notes: SessionNotes }) {
  const { t } = useTranslation();
  const { text, saving } = notes;
  const error = notes.error ?? (typeof saving === 'object' ? saving.error : undefined);
  const save = useLatest(notes.save);
  useEffect(() => () => save.current(), [save]);
  return (
    <section>
      <header>
        <h2>{t('review.notes.title')}</h2>
        <small role="status">
          {(saving === 'saving' || saving === 'saved') && t(`common.${saving}`)}
        </small>
      </header>
      <textarea
        className={styles.notes}
        spellCheck={false}
        maxLength={MOST_CHARACTERS}
        aria-label={t('review.notes.title')}
        placeholder={text === null ? t('common.loading') : t('review.notes.placeholder')}
        disabled={text === null}
        value={text ?? ''}
        onChange={({ target }) => notes.edit(target.value)}
      />
      {error && <FailureLine of={error} />}
    </section>
  );
});
