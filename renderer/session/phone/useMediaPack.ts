import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../../data/bridge';
import { explain } from '../../data/failures';
import { nothing } from '../../data/sessionsBus';
import { useLoaded } from '../../data/useLoaded';

export type PackStatus = 'checking' | 'synced' | 'uploading' | 'idle' | 'unavailable';

/** The sound of one lecture in the cloud, where the phone's app plays it from. */
export function useMediaPack(sessionId: string) {
  const { t } = useTranslation();
  const loaded = useLoaded('media', () => invoke('media:usage', {}), nothing);
  const { value: usage, error: unreachable, readAgain } = loaded;
  const [busy, setBusy] = useState<'upload' | 'remove' | null>(null);
  /** A sentence about what went wrong last. */
  const [problem, setProblem] = useState<string | null>(null);

  const run = async (task: 'upload' | 'remove', request: () => Promise<unknown>) => {
    setBusy(task);
    setProblem(null);
    const generic = task === 'upload' ? 'session.media.errGeneric' : 'session.media.errRemove';
    const failed = await request().then(
      () => null,
      (failure) => t(explain(failure).sentence ?? generic),
    );
    await readAgain();
    setProblem(failed);
    setBusy(null);
    return failed === null;
  };

  const size = usage?.packs.find(
    (pack) => pack.sessionId === sessionId && pack.kind === 'audio',
  )?.bytes;
  const status = ((): PackStatus => {
    if (busy === 'upload') return 'uploading';
    if (!usage) return unreachable ? 'unavailable' : 'checking';
    if (size !== undefined) return 'synced';
    return usage.canUpload ? 'idle' : 'unavailable';
  })();
  const whyUnavailable = () => {
    if (!usage) return t('session.media.errGeneric');
    if (!usage.signedIn) return t('session.media.errSignIn');
    // A service that refuses to answer names no storage.
    return t(usage.quotaBytes > 0 ? 'session.media.errQuota' : 'session.media.errGeneric');
  };
  return {
    status,
    size,
    usage,
    isRemoving: busy === 'remove',
    problem,
    /** Why nothing can be sent, or what went wrong. */
    reason: problem ?? (status === 'unavailable' ? whyUnavailable() : null),
    /** Both answer whether it went well. */
    upload: () => run('upload', () => invoke('media:uploadAudio', { sessionId })),
    remove: () => run('remove', () => invoke('media:remove', { sessionId, kind: 'audio' })),
    checkAgain: readAgain,
  };
}
