import { useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChannelReply } from '../../shared/contracts';
import { codeOf, type FailureCode, wordsOf } from '../../shared/failures';
import type { TextKey } from '../../shared/translations';
import { useIsSignedOut } from '../data/account';
import { formatBytes, formatDay } from '../data/format';
import { CopyButton } from '../parts/CopyButton';
import { FailureLine } from '../parts/FailureLine';
import { Button, SubmitButton } from '../ui/Button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../ui/Dialog';
import { Label, Textarea } from '../ui/fields';
import { Icon } from '../ui/Icon';
import { ErrorLine, Progress, Warning } from '../ui/messages';
import { Segmented } from '../ui/Segmented';
import styles from './lessons.module.css';
import { mergeRecipients } from './recipients';
import { ShareRecipientChips } from './ShareRecipientChips';
import { overallShare, useShareLesson } from './useShareLesson';

const MAX_MESSAGE = 2000;
const SHARE_EXPIRY_DAYS = ['7', '30', '90'] as const;
const SHARE_PACKAGE_CAP_BYTES = 25 * 1024 * 1024;

/** Sends a lesson to classmates, who get a link by e-mail. Each opening starts afresh. */
export function ShareLessonDialog({
  sessionId,
  title,
  onClose,
}: {
  sessionId: string;
  title: string;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const sharing = useShareLesson(sessionId);
  const { share } = sharing;
  return (
    <Dialog open onOpenChange={() => share.state === 'sending' || onClose()}>
      <DialogContent className={`form-dialog ${styles.dialog}`}>
        <DialogHeader>
          <DialogTitle>{t('share.send.title')}</DialogTitle>
          <DialogDescription>{t('share.send.forLesson', { title })}</DialogDescription>
        </DialogHeader>
        {share.state === 'done' ? (
          <ShareSentResult result={share.result} onSendMore={sharing.reset} onClose={onClose} />
        ) : (
          <ShareForm sharing={sharing} onClose={onClose} />
        )}
      </DialogContent>
    </Dialog>
  );
}

function ShareForm({
  sharing: { share, send },
  onClose,
}: {
  sharing: ReturnType<typeof useShareLesson>;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const id = useId();
  const [committed, setCommitted] = useState<string[]>([]);
  const [draft, setDraft] = useState('');
  const [message, setMessage] = useState('');
  const [days, setDays] = useState<(typeof SHARE_EXPIRY_DAYS)[number]>('30');
  const isSending = share.state === 'sending';
  const isSignedOut = useIsSignedOut();
  // An address needn't be finished with a key.
  const { recipients } = mergeRecipients(committed, draft);
  const canSend = !isSending && !isSignedOut && recipients.length > 0;
  const submit = () => {
    if (!canSend) return;
    const text = message.trim();
    void send({ recipients, ...(text && { message: text }), expiresInDays: Number(days) });
  };
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        submit();
      }}
    >
      <ShareRecipientChips
        recipients={committed}
        draft={draft}
        disabled={isSending}
        onChange={setCommitted}
        onDraftChange={setDraft}
      />
      <div className="field">
        <Label htmlFor={id}>{t('share.send.message')}</Label>
        <Textarea
          id={id}
          rows={3}
          value={message}
          maxLength={MAX_MESSAGE}
          disabled={isSending}
          placeholder={t('share.send.messagePlaceholder')}
          onChange={({ target }) => setMessage(target.value)}
        />
        <p className={styles.count}>
          {t('share.send.messageCount', { count: message.length, max: MAX_MESSAGE })}
        </p>
      </div>
      <div className={styles.row}>
        <span>{t('share.send.expiry')}</span>
        <Segmented
          label={t('share.send.expiry')}
          value={days}
          disabled={isSending}
          options={SHARE_EXPIRY_DAYS.map((count) => [
            count,
            t('share.send.expiryOption', { count: Number(count) }),
          ])}
          onChange={setDays}
        />
      </div>
      <p className={styles.privacy}>
        <Icon name="lock" />
        {t('share.send.privacy')}
      </p>
      {isSignedOut && <Warning role="status">{t('share.send.errors.identity')}</Warning>}
      {share.state === 'sending' && (
        <div className={styles.progress}>
          <Progress
            part={overallShare(share.phase, share.pct)}
            label={t(`share.send.phase.${share.phase}`)}
          />
          <p role="status">{t(`share.send.phase.${share.phase}`)}</p>
        </div>
      )}
      {share.state === 'failed' && <SendFailure of={share.failure} />}
      <DialogFooter>
        <Button variant="ghost" disabled={isSending} onClick={onClose}>
          {t('share.send.cancel')}
        </Button>
        <SubmitButton canSubmit={canSend} isBusy={isSending}>
          {t(isSending ? 'share.send.sending' : 'share.send.submit')}
        </SubmitButton>
      </DialogFooter>
    </form>
  );
}

/** What means something else to the sender than to those who open a link. */
const SEND_ERRORS: Partial<Record<FailureCode, TextKey>> = {
  network: 'share.send.errors.network',
  not_found: 'share.send.errors.gone',
  revoked: 'share.send.errors.gone',
  expired: 'share.send.errors.gone',
  invalid_token: 'share.send.errors.identity',
};

function SendFailure({ of: failure }: { of: unknown }) {
  const { t } = useTranslation();
  const code = codeOf(failure);
  if (code === 'too_large') {
    const [, limit = SHARE_PACKAGE_CAP_BYTES] = /limit=(\d+)/.exec(wordsOf(failure)) ?? [];
    const text = t('share.send.errors.tooLarge', { limit: formatBytes(Number(limit)) });
    return <ErrorLine>{text}</ErrorLine>;
  }
  const text = code && SEND_ERRORS[code];
  if (text) return <ErrorLine>{t(text)}</ErrorLine>;
  return <FailureLine of={failure} otherwise="share.send.errors.generic" />;
}

function ShareSentResult({
  result: { link, expiresAt, recipients },
  onSendMore,
  onClose,
}: {
  result: ChannelReply<'share:create'>;
  onSendMore: () => void;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const lastDay = formatDay(expiresAt);
  return (
    <>
      <div className={styles.sent} role="status">
        <Icon name="mail" />
        <div>
          <b>{t('share.send.doneTitle', { count: recipients.length })}</b>
          <p>
            {t('share.send.doneBody')} {lastDay && t('share.send.doneExpires', { date: lastDay })}
          </p>
        </div>
      </div>
      <ul className={styles.addresses}>
        {recipients.map((address) => (
          <li key={address} className="tag">
            {address}
          </li>
        ))}
      </ul>
      {link && (
        <div className="field">
          <span data-slot="label">{t('share.send.link')}</span>
          <p className={styles.link}>
            <code>{link}</code>
            <CopyButton getText={() => link} title={t('share.send.copyLink')} />
          </p>
        </div>
      )}
      <DialogFooter>
        <Button variant="ghost" onClick={onSendMore}>
          {t('share.send.sendMore')}
        </Button>
        <Button autoFocus onClick={onClose}>
          {t('share.send.close')}
        </Button>
      </DialogFooter>
    </>
  );
}
