import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { FailureLine } from '../../parts/FailureLine';
import { Button } from '../../ui/Button';
import { Dialog, DialogContent, DialogFooter, DialogTitle } from '../../ui/Dialog';
import { Input, Label } from '../../ui/fields';
import { changeImport, closeImport, confirmImport, toLocalInput, useImport } from '../importing';
import styles from './ImportDialog.module.css';

/** Asks what an imported recording is called and when it was made. */
export function ImportDialog() {
  const { t } = useTranslation();
  const { prompt, isHidden, importing, failure } = useImport();
  const title = useRef<HTMLInputElement>(null);
  const close = useRef<HTMLButtonElement>(null);
  if (!prompt && failure !== null) {
    return (
      <Dialog open onOpenChange={closeImport}>
        <DialogContent
          className={styles.dialog}
          aria-describedby={undefined}
          showCloseButton={false}
          onOpenAutoFocus={(event) => {
            event.preventDefault();
            close.current?.focus();
          }}
        >
          <DialogTitle>{t('recording.importDialogTitle')}</DialogTitle>
          <FailureLine of={failure} />
          <DialogFooter>
            <Button ref={close} variant="neutral" onClick={closeImport}>
              {t('common.close')}
            </Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
    );
  }
  if (!prompt || isHidden) return null;
  const canImport = !importing && prompt.title.trim() !== '';
  return (
    <Dialog open onOpenChange={closeImport}>
      <DialogContent
        className={styles.dialog}
        aria-describedby={undefined}
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          title.current?.select();
        }}
        onEscapeKeyDown={(event) => event.preventDefault()}
        onInteractOutside={(event) => importing && event.preventDefault()}
      >
        <form
          onSubmit={(event) => {
            event.preventDefault();
            if (canImport) void confirmImport();
          }}
        >
          <DialogTitle>{t('recording.importDialogTitle')}</DialogTitle>
          <div className="field">
            <Label htmlFor="import-title">{t('recording.importTitleLabel')}</Label>
            <Input
              id="import-title"
              ref={title}
              value={prompt.title}
              maxLength={512}
              onChange={(event) => changeImport({ title: event.target.value })}
            />
          </div>
          <div className="field">
            <Label htmlFor="import-date">{t('recording.importDateLabel')}</Label>
            <div className={styles.date}>
              <Input
                id="import-date"
                type="datetime-local"
                value={prompt.startedLocal}
                onChange={(event) => changeImport({ startedLocal: event.target.value })}
              />
              <Button
                variant="neutral"
                size="sm"
                onClick={() => changeImport({ startedLocal: toLocalInput(new Date()) })}
              >
                {t('recording.importUseToday')}
              </Button>
            </div>
          </div>
          {failure !== null && <FailureLine of={failure} />}
          <DialogFooter>
            <Button variant="ghost" disabled={importing} onClick={closeImport}>
              {t('recording.importCancel')}
            </Button>
            <Button type="submit" variant="primary" aria-disabled={!canImport}>
              <span className="sentence">
                {t(importing ? 'recording.importing' : 'recording.importConfirm')}
              </span>
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
