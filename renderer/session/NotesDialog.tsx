import { useTranslation } from 'react-i18next';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '../ui/Dialog';
import { Textarea } from '../ui/fields';
import styles from './dialogs.module.css';
import type { SessionPageState } from './page';

const MOST_CHARACTERS = 262_144;

/** The note on a session. It saves itself, at the latest when the dialog closes. */
export function NotesDialog({
  art: { notesText, areNotesLoaded, unreadable, notesSaving, editNotes, saveEdits, setNotesOpen },
}: {
  art: SessionPageState;
}) {
  const { t } = useTranslation();
  const error =
    unreadable.notes ?? (typeof notesSaving === 'object' ? notesSaving.error : undefined);
  const close = () => {
    saveEdits();
    setNotesOpen(false);
  };
  return (
    <Dialog open onOpenChange={(open) => !open && close()}>
      <DialogContent showCloseButton={false} aria-describedby={undefined}>
        <DialogHeader className={styles.head}>
          <DialogTitle>{t('session.note.dialogTitle')}</DialogTitle>
          <span role="status">
            {(notesSaving === 'saving' || notesSaving === 'saved') &&
              t(`session.note.${notesSaving}`)}
          </span>
        </DialogHeader>
        <Textarea
          className={`note ${styles.note}`}
          rows={10}
          maxLength={MOST_CHARACTERS}
          aria-label={t('session.note.dialogAriaLabel')}
          placeholder={t('session.note.placeholder')}
          readOnly={!areNotesLoaded}
          value={notesText}
          onChange={({ target }) => editNotes(target.value)}
        />
        {error && <FailureLine of={error} />}
        <DialogFooter>
          <Button onClick={close}>{t('common.done')}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
