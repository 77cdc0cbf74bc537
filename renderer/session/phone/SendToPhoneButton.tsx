import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChannelReply } from '../../../shared/contracts';
import { can } from '../../../shared/editions';
import type { TextKey } from '../../../shared/translations';
import { useIsSignedOut } from '../../data/account';
import { invoke } from '../../data/bridge';
import { useNavigate } from '../../data/navigation';
import { nothing } from '../../data/sessionsBus';
import { useLoaded } from '../../data/useLoaded';
import { Button } from '../../ui/Button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../ui/Dialog';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../ui/DropdownMenu';
import { Icon } from '../../ui/Icon';
import styles from './SendToPhoneButton.module.css';
import { useMediaPack } from './useMediaPack';

/** Takes a lecture along: its sound where it has one, else what there is to study of it. */
export function SendToPhoneButton({
  sessionId,
  hasAudio,
}: {
  sessionId: string;
  hasAudio: boolean;
}) {
  if (hasAudio) return can('mediaUpload') ? <AudioPackButton sessionId={sessionId} /> : null;
  return can('contentSync') ? <KnowledgeSyncButton /> : null;
}

function AudioPackButton({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  const { status, progress, isRemoving, reason, upload, remove, checkAgain } =
    useMediaPack(sessionId);
  const [explained, setExplained] = useState<TextKey | null>(null);
  const tooltip = t('session.sendToPhone.tooltip');

  const send = async () => {
    if (status === 'unavailable' || !(await upload())) {
      setExplained('session.sendToPhone.unavailableTitle');
    }
  };
  const takeBack = async () => {
    if (!(await remove())) setExplained('session.sendToPhone.remove');
  };
  if (status === 'checking') return null;
  return (
    <>
      {status === 'synced' ? (
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <Button variant="ghost" size="sm" title={tooltip}>
              <Icon name="check" className={styles.done} />
              {t('session.sendToPhone.synced')}
            </Button>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end">
            <DropdownMenuItem disabled={isRemoving} onSelect={() => void takeBack()}>
              <Icon name="trash" />
              {t('session.sendToPhone.remove')}
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      ) : (
        <Button
          variant="ghost"
          size="sm"
          title={tooltip}
          disabled={status === 'uploading'}
          onClick={() => void send()}
        >
          {status === 'uploading' ? (
            <Icon name="refresh" className="icon-spin" />
          ) : (
            <Icon name="phone" />
          )}
          {status === 'uploading'
            ? `${t('session.sendToPhone.sending')} ${progress}`
            : t('session.sendToPhone.send')}
        </Button>
      )}
      <WhyDialog
        open={explained !== null}
        onClose={() => {
          setExplained(null);
          // The line may be back meanwhile.
          void checkAgain();
        }}
        title={t(explained ?? 'session.sendToPhone.unavailableTitle')}
        description={reason ?? ''}
        hasSettings
      />
    </>
  );
}

/** Cards and concepts go with sync, or not at all. */
function KnowledgeSyncButton() {
  const { t } = useTranslation();
  const load = () => invoke('sync:status', {}).catch(() => ({ enabled: false }));
  const { value: sync } = useLoaded('phone sync', load, nothing);
  const isSignedOut = useIsSignedOut();
  const [isExplained, setIsExplained] = useState(false);
  if (!sync || isSignedOut === undefined) return null;
  const whyNot = whyNotOnPhone(sync, isSignedOut);
  const isSynced = !whyNot;
  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        title={t('session.sendToPhone.knowledgeTooltip')}
        onClick={() => setIsExplained(true)}
      >
        <Icon name={isSynced ? 'check' : 'phone'} className={isSynced ? styles.done : undefined} />
        {t(isSynced ? 'session.sendToPhone.synced' : 'session.sendToPhone.send')}
      </Button>
      <WhyDialog
        open={isExplained}
        onClose={() => setIsExplained(false)}
        title={t(
          isSynced ? 'session.sendToPhone.knowledgeTitle' : 'session.sendToPhone.unavailableTitle',
        )}
        description={t(whyNot ?? 'session.sendToPhone.knowledgeSynced')}
        hasSettings={!isSynced}
      />
    </>
  );
}

function whyNotOnPhone(
  { enabled, hasFailed }: ChannelReply<'sync:status'>,
  isSignedOut: boolean,
): TextKey | null {
  if (!enabled) return 'session.sendToPhone.syncOff';
  if (isSignedOut) return 'settings.sync.signedOut';
  return hasFailed ? 'settings.sync.failed' : null;
}

function WhyDialog({
  open,
  onClose,
  title,
  description,
  hasSettings,
}: {
  open: boolean;
  onClose: () => void;
  title: string;
  description: string;
  /** Offers the way to the sync settings. */
  hasSettings: boolean;
}) {
  const { t } = useTranslation();
  const { openSettingsAt } = useNavigate();
  return (
    <Dialog open={open} onOpenChange={onClose}>
      <DialogContent className={styles.why}>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription>{description}</DialogDescription>
        </DialogHeader>
        {hasSettings && (
          <DialogFooter>
            <Button
              variant="secondary"
              onClick={() => {
                onClose();
                openSettingsAt('sync');
              }}
            >
              <Icon name="settings" />
              {t('session.sendToPhone.openSettings')}
            </Button>
          </DialogFooter>
        )}
      </DialogContent>
    </Dialog>
  );
}
