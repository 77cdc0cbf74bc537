import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { can } from '../../shared/editions';
import { invoke } from '../data/bridge';
import { FailureLine } from '../parts/FailureLine';
import { ToolRow } from '../parts/ToolRow';
import { lazily } from '../ui/lazily';
import styles from './lessons.module.css';

const ShareLessonDialog = lazily(
  async () => (await import('./ShareLessonDialog')).ShareLessonDialog,
);

/** The ways in which a lecture goes to other users. */
export function LessonTools({ sessionId, title }: { sessionId: string; title: string }) {
  return (
    <>
      <ExportLessonButton sessionId={sessionId} />
      {can('shareLinks') && <ShareLessonButton {...{ sessionId, title }} />}
    </>
  );
}

function ExportLessonButton({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  const [isBusy, setIsBusy] = useState(false);
  const [savedAt, setSavedAt] = useState('');
  const [failure, setFailure] = useState<unknown>(null);
  const save = async () => {
    setIsBusy(true);
    setSavedAt('');
    setFailure(null);
    try {
      const answer = await invoke('lesson:export', { sessionId });
      if (!('cancelled' in answer)) setSavedAt(answer.path);
    } catch (error) {
      setFailure(error);
    }
    setIsBusy(false);
  };
  return (
    <>
      <ToolRow
        icon="archive"
        title={t('lesson.exportTooltip')}
        isBusy={isBusy}
        onClick={() => void save()}
      >
        {t(isBusy ? 'lesson.exporting' : 'lesson.export')}
      </ToolRow>
      {savedAt && (
        <p className={styles.saved} role="status">
          {t('lesson.exported', { path: savedAt })}
        </p>
      )}
      {Boolean(failure) && <FailureLine of={failure} otherwise="lesson.exportFailed" />}
    </>
  );
}

function ShareLessonButton({ sessionId, title }: { sessionId: string; title: string }) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <ToolRow icon="send" title={t('share.send.tooltip')} onClick={() => setIsOpen(true)}>
        {t('share.send.action')}
      </ToolRow>
      {isOpen && <ShareLessonDialog {...{ sessionId, title }} onClose={() => setIsOpen(false)} />}
    </>
  );
}
