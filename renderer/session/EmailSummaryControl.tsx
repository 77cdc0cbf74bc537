import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { can } from '../../shared/editions';
import type { TextKey } from '../../shared/translations';
import { invoke } from '../data/bridge';
import { FailureLine } from '../parts/FailureLine';
import { ToolRow } from '../parts/ToolRow';
import { ErrorLine } from '../ui/messages';
import { EmailTooLongDialog } from './EmailTooLongDialog';
import styles from './SessionTools.module.css';

const SELF_REFUSALS: Record<string, TextKey> = {
  'not-registered': 'session.emailSelf.notRegistered',
  'no-summary': 'session.emailSelf.noSummary',
};

/** Opens a draft to the people of the meeting; the whole summary can go to the user's own address. */
export function EmailSummaryControl({
  sessionId,
  title,
  getMinutesMarkdown,
}: {
  sessionId: string;
  title: string;
  getMinutesMarkdown: () => string;
}) {
  const { t } = useTranslation();
  const [running, setRunning] = useState<'draft' | 'self' | null>(null);
  const [refusal, setRefusal] = useState<string | null>(null);
  const [failure, setFailure] = useState<unknown>(null);
  const [sentTo, setSentTo] = useState<string | null>(null);
  const [isTooLong, setIsTooLong] = useState(false);

  const run = async (what: 'draft' | 'self', work: () => Promise<void>) => {
    setRunning(what);
    setRefusal(null);
    setFailure(null);
    setSentTo(null);
    await work().catch(setFailure);
    setRunning(null);
  };
  const openDraft = () =>
    run('draft', async () => {
      const { opened, tooLong, reason } = await invoke('session:emailSummary', { sessionId });
      if (tooLong) setIsTooLong(true);
      else if (!opened) setRefusal(reason ?? t('session.export.emailNothing'));
    });
  const sendToSelf = () =>
    run('self', async () => {
      const reply = await invoke('session:emailSummaryToSelf', { sessionId });
      const { sent, email = '', reason = '' } = reply;
      const known = SELF_REFUSALS[reason];
      if (sent) setSentTo(email);
      else setRefusal(known ? t(known) : reason || t('session.export.emailNothing'));
    });

  return (
    <>
      <ToolRow
        icon="mail"
        title={t('session.export.emailTooltip')}
        isBusy={running !== null}
        onClick={() => void openDraft()}
      >
        {t(running === 'draft' ? 'session.export.emailPreparing' : 'session.export.emailSummary')}
      </ToolRow>
      {can('emailSummaryToSelf') && (
        <ToolRow
          icon="send"
          title={t('session.export.emailToSelfTooltip')}
          isBusy={running !== null}
          onClick={() => void sendToSelf()}
        >
          {t(
            running === 'self' ? 'session.export.emailToSelfSending' : 'session.export.emailToSelf',
          )}
        </ToolRow>
      )}
      {sentTo !== null && (
        <p className={styles.sent} role="status">
          {t('session.emailSelf.sent', { email: sentTo })}
        </p>
      )}
      {refusal && <ErrorLine>{refusal}</ErrorLine>}
      {Boolean(failure) && <FailureLine of={failure} />}
      {isTooLong && (
        <EmailTooLongDialog
          {...{ sessionId, title, getMinutesMarkdown }}
          onClose={() => setIsTooLong(false)}
        />
      )}
    </>
  );
}
