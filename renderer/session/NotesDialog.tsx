import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { messageOf } from '../../shared/messageOf';
import { invoke } from '../data/bridge';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '../ui/Dialog';
import { Textarea } from '../ui/fields';

const SAVE_DELAY_MS = 600;
const MOST_CHARACTERS = 262_144;

type Saving = 'saving' | 'saved' | { error: string };

/** The note on a session. It saves itself, at the latest when the dialog goes away. */
export function NotesDialog({
  sessionId,
  text,
  onChange,
  onClose,
}: {
  sessionId: string;
  text: string;
  onChange: (text: string) => void;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const [saving, setSaving] = useState<Saving | null>(null);
  const edited = useRef<string | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const save = (wanted: string) => {
    // Only the newest text has anything to say.
    const tell = (outcome: Saving) => edited.current === wanted && setSaving(outcome);
    invoke('notes:set', { sessionId, text: wanted }).then(
      () => tell('saved'),
      (failure) => tell({ error: messageOf(failure) }),
    );
  };
  useEffect(
    () => () => {
      clearTimeout(timer.current);
      if (edited.current === null) return;
      invoke('notes:set', { sessionId, text: edited.current }).catch(() => {});
    },
    [sessionId],
  );

  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent showCloseButton={false} aria-describedby={undefined}>
        <DialogHeader className="notes-head">
          <DialogTitle>{t('session.note.dialogTitle')}</DialogTitle>
          <span role="status">{typeof saving === 'string' && t(`session.note.${saving}`)}</span>
        </DialogHeader>
        <Textarea
          className="note"
          rows={10}
          maxLength={MOST_CHARACTERS}
          aria-label={t('session.note.dialogAriaLabel')}
          placeholder={t('session.note.placeholder')}
          value={text}
          onChange={({ target: { value } }) => {
            onChange(value);
            edited.current = value;
            setSaving('saving');
            clearTimeout(timer.current);
            timer.current = setTimeout(() => save(value), SAVE_DELAY_MS);
          }}
        />
        {typeof saving === 'object' && saving && <FailureLine of={saving.error} />}
        <DialogFooter>
          <Button onClick={onClose}>{t('common.done')}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
