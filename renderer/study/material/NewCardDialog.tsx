import { useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../../data/bridge';
import { formatElapsed } from '../../data/format';
import { Button } from '../../ui/Button';
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '../../ui/Dialog';
import { CheckRow, Label, Textarea } from '../../ui/fields';
import { ErrorLine } from '../../ui/messages';
import { Segmented } from '../../ui/Segmented';
import styles from './dialogs.module.css';

interface NewCardProps {
  /** Where the dialog was opened; elsewhere the card goes to the user's own. */
  lecture?: { sessionId: string };
  /** Where the lecture's player stood then. */
  currentTimeSec?: number;
  onCreated?: () => void;
}

/** A flashcard written by hand. */
export function NewCardDialog({
  open,
  onOpenChange,
  ...card
}: NewCardProps & { open: boolean; onOpenChange: (open: boolean) => void }) {
  const { t } = useTranslation();
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className={`form-dialog ${styles.dialog}`} aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{t('study.newCard.title')}</DialogTitle>
        </DialogHeader>
        <NewCardForm {...card} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  );
}

function NewCardForm({
  lecture,
  currentTimeSec,
  onCreated,
  onClose,
}: NewCardProps & { onClose: () => void }) {
  const { t } = useTranslation();
  const [texts, setTexts] = useState({ front: '', back: '', note: '' });
  const [target, setTarget] = useState<'lecture' | 'mycards'>(lecture ? 'lecture' : 'mycards');
  const [isLinked, setIsLinked] = useState(true);
  const [isSaving, setIsSaving] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const id = useId();

  const front = texts.front.trim();
  const sessionId = target === 'lecture' ? lecture?.sessionId : undefined;
  const canLink = sessionId !== undefined && currentTimeSec !== undefined;
  const canSave = front !== '' && !isSaving;

  const create = async () => {
    if (!canSave) return;
    setIsSaving(true);
    setHasFailed(false);
    try {
      await invoke('study:createCard', {
        front,
        back: texts.back.trim(),
        ...(texts.note.trim() && { note: texts.note.trim() }),
        ...(sessionId && { sessionId }),
        ...(canLink && isLinked && { seekSec: currentTimeSec }),
      });
      onCreated?.();
      onClose();
    } catch {
      setHasFailed(true);
    }
    setIsSaving(false);
  };

  const field = (name: keyof typeof texts, label: string, placeholder: string, rows: number) => (
    <div className="field">
      <Label htmlFor={id + name}>{label}</Label>
      <Textarea
        id={id + name}
        rows={rows}
        value={texts[name]}
        placeholder={placeholder}
        onChange={({ target }) => setTexts({ ...texts, [name]: target.value })}
      />
    </div>
  );
  return (
    <>
      {field('front', t('session.readings.question'), t('study.newCard.frontPlaceholder'), 2)}
      {field('back', t('session.readings.answer'), t('study.newCard.backPlaceholder'), 3)}
      {field(
        'note',
        t('study.flashcardReview.note'),
        t('study.flashcardReview.notePlaceholder'),
        2,
      )}
      {lecture && (
        <div className={styles.row}>
          <span>{t('study.newCard.addTo')}</span>
          <Segmented
            label={t('study.newCard.addTo')}
            value={target}
            options={[
              ['lecture', t('study.newCard.thisLecture')],
              ['mycards', t('study.newCard.myCards')],
            ]}
            onChange={setTarget}
          />
        </div>
      )}
      {canLink && (
        <CheckRow checked={isLinked} onChange={({ target }) => setIsLinked(target.checked)}>
          {t('study.newCard.attachMoment', { time: formatElapsed(currentTimeSec) })}
        </CheckRow>
      )}
      {hasFailed && <ErrorLine>{t('study.newCard.failed')}</ErrorLine>}
      <DialogFooter>
        <Button variant="ghost" onClick={onClose}>
          {t('common.cancel')}
        </Button>
        <Button variant="primary" aria-disabled={!canSave} onClick={() => void create()}>
          {t(isSaving ? 'study.newCard.saving' : 'study.newCard.create')}
        </Button>
      </DialogFooter>
    </>
  );
}
