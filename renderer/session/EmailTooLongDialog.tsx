import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChannelInput } from '../../shared/contracts';
import { invoke } from '../data/bridge';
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
import { Icon } from '../ui/Icon';
import styles from './EmailTooLongDialog.module.css';
import { exportWord } from './WordExportButton';

const WAYS = [
  { id: 'shorter', icon: 'sparkles' },
  { id: 'gmail', icon: 'mail' },
  { id: 'word', icon: 'file-text' },
] as const;
type Way = (typeof WAYS)[number]['id'];

/** For a summary that no mail program would take whole. */
export function EmailTooLongDialog({
  sessionId,
  title,
  getMinutesMarkdown,
  onClose,
}: {
  sessionId: string;
  title: string;
  getMinutesMarkdown: () => string;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const [running, setRunning] = useState<Way | null>(null);
  const [failure, setFailure] = useState<unknown>(null);

  const draft = async (options: Omit<ChannelInput<'session:emailSummary'>, 'sessionId'>) => {
    const { opened, reason } = await invoke('session:emailSummary', { sessionId, ...options });
    // Too long for the web mail as well: the other two ways are left.
    if (!opened) throw new Error(reason ?? t('session.emailTooLong.title'));
  };
  const go = async (way: Way) => {
    if (running) return;
    setRunning(way);
    setFailure(null);
    try {
      if (way === 'shorter') await draft({ condense: true });
      else if (way === 'gmail') await draft({ provider: 'gmail' });
      else if (!(await exportWord(title, getMinutesMarkdown())).saved) return setRunning(null);
      onClose();
    } catch (error) {
      setFailure(error);
      setRunning(null);
    }
  };
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('session.emailTooLong.title')}</DialogTitle>
          <DialogDescription>{t('session.emailTooLong.body')}</DialogDescription>
        </DialogHeader>
        <div className={styles.ways}>
          {WAYS.map(({ id, icon }) => (
            <button
              type="button"
              key={id}
              // The pressed one keeps the focus.
              disabled={running !== null && running !== id}
              onClick={() => void go(id)}
            >
              <Icon name={icon} />
              <b>
                {running === id
                  ? t('session.emailTooLong.working')
                  : t(`session.emailTooLong.${id}Label`)}
              </b>
              <small>{t(`session.emailTooLong.${id}Desc`)}</small>
            </button>
          ))}
        </div>
        {Boolean(failure) && <FailureLine of={failure} />}
        <DialogFooter>
          <Button variant="ghost" disabled={running !== null} onClick={onClose}>
            {t('common.cancel')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
