import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { messageOf } from '../../shared/messageOf';
import { invoke } from '../data/bridge';
import { lensName, useLenses } from '../data/lenses';
import { sessionsBus } from '../data/sessionsBus';
import { useAiStatus } from '../parts/AiStatus';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../ui/Dialog';
import { CheckRow } from '../ui/fields';
import { Icon } from '../ui/Icon';
import styles from './FolderDialogs.module.css';

/** A session was filed in a folder that reads through another lens than the session does. */
export interface LensMismatch {
  sessionId: string;
  folderName: string;
  currentLensId: string;
  folderLensId: string;
}

type Choice = 'change' | 'add' | 'leave';

const PRIMARY = 'primary';

export function FolderLensReconcileDialog({
  state,
  onClose,
}: {
  state: LensMismatch;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const { reportError } = useAiStatus();
  const lenses = useLenses();
  const [choice, setChoice] = useState<Choice>('change');
  const [extract, setExtract] = useState(true);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const lens = lensName(state.folderLensId, lenses, t);

  const apply = async () => {
    setBusy(true);
    setError(null);
    try {
      if (choice === 'change') await changeReading(state, extract);
      if (choice === 'add') await addReading(state);
      if (choice !== 'leave') sessionsBus.emit(state.sessionId);
      onClose();
    } catch (failure) {
      // The lens may have changed before its extraction failed.
      sessionsBus.emit(state.sessionId);
      if (reportError(failure)) return onClose();
      setError(messageOf(failure));
      setBusy(false);
    }
  };

  const option = (value: Choice, text: string) => (
    <CheckRow
      type="radio"
      name="reading"
      checked={choice === value}
      disabled={busy}
      onChange={() => setChoice(value)}
    >
      {text}
    </CheckRow>
  );

  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('folder.reconcile.title')}</DialogTitle>
          <DialogDescription>
            {t('folder.reconcile.body', {
              folder: state.folderName,
              lens,
              current: lensName(state.currentLensId, lenses, t),
            })}
          </DialogDescription>
        </DialogHeader>
        <div className={styles.choices} role="radiogroup" aria-label={t('folder.reconcile.title')}>
          {option('change', t('folder.reconcile.change', { lens }))}
          {choice === 'change' && (
            <CheckRow
              className={styles.extract}
              checked={extract}
              disabled={busy}
              onChange={(event) => setExtract(event.target.checked)}
            >
              {t('session.readings.extract', { lens })}
            </CheckRow>
          )}
          {option('add', t('folder.reconcile.add', { lens }))}
          {option('leave', t('folder.reconcile.leave'))}
        </div>
        {error && <FailureLine of={error} />}
        <DialogFooter>
          <Button variant="ghost" disabled={busy} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button disabled={busy} onClick={apply}>
            {busy && <Icon name="refresh" className="icon-spin" />}
            {t('common.apply')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

async function changeReading(
  { sessionId, folderLensId: lensId }: LensMismatch,
  extract: boolean,
): Promise<void> {
  await invoke('extractions:setLens', { sessionId, extractionId: PRIMARY, lensId });
  if (extract) await invoke('extractions:run', { sessionId, extractionId: PRIMARY, lensId });
}

async function addReading({ sessionId, folderLensId: lensId }: LensMismatch): Promise<void> {
  const { extractions } = await invoke('extractions:list', { sessionId });
  if (extractions.some((reading) => reading.lensId === lensId)) return;
  await invoke('extractions:create', { sessionId, lensId });
}
