import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ShareSummary } from '../../shared/contracts/sharing';
import { can } from '../../shared/editions';
import { codeOf } from '../../shared/failures';
import { invoke } from '../data/bridge';
import { askToConfirm } from '../data/confirmations';
import { formatBytes, formatDateTime, formatDay } from '../data/format';
import { nothing } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { Section } from '../parts/Section';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import { ErrorLine } from '../ui/messages';
import styles from './ShareMineSection.module.css';

const DAY_MS = 86_400_000;

/** The lessons that the user has sent to others. */
export function ShareMineSection() {
  return can('shareLinks') ? <MyShares /> : null;
}

function MyShares() {
  const { t } = useTranslation();
  const { value, error, readAgain } = useLoaded(
    'shares',
    async () => (await invoke('share:list', {})).shares,
    nothing,
  );
  const [isReading, setIsReading] = useState(false);
  const [revoked, setRevoked] = useState<ReadonlySet<string>>(new Set());
  const [revoking, setRevoking] = useState<string | null>(null);
  const [hasFailed, setHasFailed] = useState(false);

  const refresh = async () => {
    setHasFailed(false);
    setIsReading(true);
    await readAgain();
    setIsReading(false);
  };
  const revoke = async ({ shareId, title }: ShareSummary) => {
    const act = { text: t('share.mine.revoke'), variant: 'danger' } as const;
    if (!(await askToConfirm(t('share.mine.revokeConfirm', { title }), act))) return;
    setRevoking(shareId);
    setHasFailed(false);
    await invoke('share:revoke', { shareId }).then(
      () => setRevoked((all) => new Set(all).add(shareId)),
      () => setHasFailed(true),
    );
    setRevoking(null);
  };

  const isLoading = !value && !error;
  return (
    <Section
      id="share"
      title={t('share.mine.title')}
      help={t('share.mine.help')}
      action={
        <Button
          variant="ghost"
          size="sm"
          disabled={isLoading || isReading}
          onClick={() => void refresh()}
        >
          <Icon name="refresh" className={isReading ? 'icon-spin' : undefined} />
          {t('share.mine.refresh')}
        </Button>
      }
    >
      {isLoading && <p className="field-help page-loading">{t('share.mine.loading')}</p>}
      {error &&
        (codeOf(error) === 'invalid_token' ? (
          <p className="field-help">{t('share.mine.signedOut')}</p>
        ) : (
          <ErrorLine>{t('share.mine.loadError')}</ErrorLine>
        ))}
      {!error && value?.length === 0 && <p className="field-help">{t('share.mine.empty')}</p>}
      {!error && value && value.length > 0 && (
        <ul className={styles.shares}>
          {value.map((share) => (
            <ShareMineRow
              key={share.shareId}
              share={{ ...share, revoked: share.revoked || revoked.has(share.shareId) }}
              isBusy={revoking === share.shareId}
              onRevoke={() => void revoke(share)}
            />
          ))}
        </ul>
      )}
      {hasFailed && <ErrorLine>{t('share.mine.revokeError')}</ErrorLine>}
    </Section>
  );
}

function ShareMineRow({
  share,
  isBusy,
  onRevoke,
}: {
  share: ShareSummary;
  isBusy: boolean;
  onRevoke: () => void;
}) {
  const { t } = useTranslation();
  const { title, createdAt, expiresAt, bytes, recipients, downloads, revoked, expired } = share;
  const isLive = !revoked && !expired;
  return (
    <li>
      <b>{title}</b>
      <time dateTime={createdAt}>
        {formatDay(createdAt)} · {formatBytes(bytes)}
      </time>
      <div className={styles.recipients}>
        {recipients.map((recipient) => (
          <RecipientChip key={recipient.email} recipient={recipient} />
        ))}
      </div>
      <p>
        <span className={cn(isLive && styles.live)}>
          {isLive
            ? t('share.mine.expiresIn', { count: daysUntil(expiresAt) })
            : t(revoked ? 'share.mine.revoked' : 'share.mine.expired')}
        </span>
        {' · '}
        {t('share.mine.columnDownloads')}: {downloads}
      </p>
      {isLive && (
        <Button variant="ghost" size="sm" disabled={isBusy} onClick={onRevoke}>
          {t(isBusy ? 'share.mine.revoking' : 'share.mine.revoke')}
        </Button>
      )}
    </li>
  );
}

function daysUntil(time: string): number {
  return Math.max(0, Math.ceil((Date.parse(time) - Date.now()) / DAY_MS) || 0);
}

function RecipientChip({ recipient }: { recipient: ShareSummary['recipients'][number] }) {
  const { t } = useTranslation();
  const { email, sentAt, openedAt, error } = recipient;
  const [icon, text, look]: [IconName, string, string?] = error
    ? ['alert', t('share.mine.sendFailed'), styles.failed]
    : openedAt
      ? ['eye', t('share.mine.openedAt', { date: formatDateTime(openedAt) }), styles.opened]
      : sentAt
        ? ['check', t('share.mine.sentAt', { date: formatDateTime(sentAt) })]
        : ['clock', t('share.mine.notSent')];
  return (
    <span className={cn('tag', look)} title={text}>
      <Icon name={icon} />
      {email}
      <span className="visually-hidden">: {text}</span>
    </span>
  );
}
