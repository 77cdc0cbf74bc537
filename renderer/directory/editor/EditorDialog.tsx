import { type ReactNode, type RefObject, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { FailureLine } from '../../parts/FailureLine';
import { Button } from '../../ui/Button';
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '../../ui/Dialog';
import { ErrorLine } from '../../ui/messages';
import styles from './editor.module.css';
import type { EntryEditor } from './useEntryEditor';

/** What stands around the fields of a record. Closing it doesn't stop what it began to save. */
export function EditorDialog({
  title,
  editor,
  canSave = true,
  saveText,
  remove,
  onClose,
  children,
}: {
  title: string;
  editor: EntryEditor;
  canSave?: boolean;
  saveText: string;
  /** Absent for a new record. */
  remove?: { text: string; question: string; act: string };
  onClose: () => void;
  children: (nameField: RefObject<HTMLInputElement | null>) => ReactNode;
}) {
  const { t } = useTranslation();
  const nameField = useRef<HTMLInputElement>(null);
  const { busy, failure, unreadable, isNameMissing } = editor;
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent
        aria-describedby={undefined}
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          nameField.current?.focus();
        }}
      >
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
        </DialogHeader>
        <form className={styles.form} noValidate onSubmit={editor.save}>
          {children(nameField)}
          {unreadable !== null && (
            <ErrorLine>
              <span className="sentence">
                {t('person.editor.imageReadError', { error: unreadable })}
              </span>
            </ErrorLine>
          )}
          {isNameMissing && <ErrorLine>{t('entity.editor.nameRequired')}</ErrorLine>}
          {Boolean(failure) && <FailureLine of={failure} />}
          <DialogFooter>
            {remove && (
              <Button
                variant="danger"
                className={styles.remove}
                disabled={busy !== null}
                onClick={() => void editor.remove(remove.question, remove.act)}
              >
                <span className="sentence">{remove.text}</span>
              </Button>
            )}
            <Button variant="ghost" onClick={onClose}>
              {t('common.cancel')}
            </Button>
            <Button type="submit" variant="primary" disabled={busy !== null || !canSave}>
              {busy === 'saving' ? t('common.saving') : saveText}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
