import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChannelReply } from '../../../shared/contracts';
import { invoke, subscribe } from '../../data/bridge';
import { explain } from '../../data/failures';
import type { Changes } from '../../data/sessionsBus';
import { useLoaded } from '../../data/useLoaded';

export type PackStatus = 'checking' | 'synced' | 'uploading' | 'idle' | 'unavailable';

function uploadOf(id: string): Changes {
  return (readAgain) =>
    subscribe('media:uploadChanged', ({ sessionId }) => {
      if (sessionId === id) readAgain();
    });
}

/** The sound of one lecture in the cloud, where the phone's app plays it from. */
export function useMediaPack(sessionId: string) {
  const { t, i18n } = useTranslation();
  /** Undefined when the service can't be reached. */
  const usage = useRef<ChannelReply<'media:usage'>>(undefined);
  const load = async () => {
    const upload = await invoke('media:uploadState', { sessionId });
    // What the upload adds shows when it is through.
    if (upload.percent === null) {
      usage.current = await invoke('media:usage', {}).catch(() => undefined);
    }
    return { ...upload, usage: usage.current };
  };
  const { value: pack, readAgain } = useLoaded(`media ${sessionId}`, load, uploadOf(sessionId));
  const [isRemoving, setIsRemoving] = useState(false);
  const [notRemoved, setNotRemoved] = useState<string | null>(null);

  const upload = async () => {
    setNotRemoved(null);
    const isSent = await invoke('media:uploadAudio', { sessionId }).then(
      () => true,
      () => false,
    );
    await readAgain();
    return isSent;
  };
  const remove = async () => {
    setIsRemoving(true);
    const failed = await invoke('media:remove', { sessionId, kind: 'audio' }).then(
      () => null,
      (failure) => t(explain(failure).sentence ?? 'session.media.errRemove'),
    );
    await readAgain();
    setNotRemoved(failed);
    setIsRemoving(false);
    return failed === null;
  };

  const size = pack?.usage?.packs.find(
    (one) => one.sessionId === sessionId && one.kind === 'audio',
  )?.bytes;
  const status = ((): PackStatus => {
    if (!pack) return 'checking';
    if (pack.percent !== null) return 'uploading';
    if (size !== undefined) return 'synced';
    return pack.usage?.canUpload ? 'idle' : 'unavailable';
  })();
  const whyUnavailable = () => {
    if (!pack?.usage) return t('session.media.errGeneric');
    if (!pack.usage.signedIn) return t('session.media.errSignIn');
    // A service that refuses to answer names no storage.
    return t(pack.usage.quotaBytes > 0 ? 'session.media.errQuota' : 'session.media.errGeneric');
  };
  const notSent = pack?.error
    ? t(explain(pack.error).sentence ?? 'session.media.errGeneric')
    : null;
  /** A sentence about what went wrong last. */
  const problem = notRemoved ?? notSent;
  return {
    status,
    size,
    usage: pack?.usage,
    /** Such as "40%", once the sound is on its way. */
    progress: pack?.percent
      ? (pack.percent / 100).toLocaleString(i18n.language, { style: 'percent' })
      : '',
    isRemoving,
    problem,
    /** Why nothing can be sent, or what went wrong. */
    reason: problem ?? (status === 'unavailable' ? whyUnavailable() : null),
    /** Both answer whether it went well. */
    upload,
    remove,
    checkAgain: readAgain,
  };
}
