import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { codeOf } from '../../shared/failures';
import type { UpdateState } from '../../shared/records';
import {
  downloadUpdate,
  installUpdate,
  useIsInstalling,
  useUpdateState,
} from '../data/useUpdateState';
import { failureNotice, type Notice, NoticeCard } from './NoticeCard';

/** Says that there is a newer version, and fetches and installs it, each only when the user asks. */
export function UpdateBanner() {
  const { t } = useTranslation();
  const state = useUpdateState();
  const isInstalling = useIsInstalling();
  const before = useRef(state.kind);
  if (state.kind !== 'error') before.current = state.kind;
  const [dismissed, setDismissed] = useState<string | null>(null);
  const kind = updateStateKey(state);
  return <NoticeCard notice={kind === dismissed ? null : noticeOf(state)} />;

  function noticeOf(state: UpdateState): Notice | null {
    const retry = { text: t('update.retry'), press: downloadUpdate };
    const later = { text: t('update.later'), press: () => setDismissed(kind) };
    switch (state.kind) {
      case 'idle':
        return null;
      case 'available':
        return {
          kind,
          title: t('update.available', { version: state.version }),
          text: t('update.body'),
          main: { text: t('update.download'), press: downloadUpdate },
          other: later,
        };
      case 'downloading': {
        const { version, percent } = state;
        const title = t('update.downloading', { version, percent: Math.round(percent) });
        return { kind, title, progress: percent / 100 };
      }
      case 'ready':
        if (isInstalling) {
          return { kind: 'installing', title: t('update.installing'), progress: null };
        }
        return {
          kind,
          title: t('update.ready', { version: state.version }),
          text: t('update.readyBody'),
          main: { text: t('update.install'), press: installUpdate },
          other: later,
        };
      case 'error':
        // Orbelo looked by itself, so nobody waits for it; a start without a network is no news.
        if (codeOf(state.message) && before.current === 'idle') return null;
        return {
          kind,
          ...failureNotice(state.message, 'update.failed', t),
          main: retry,
          other: later,
        };
    }
  }
}

/** What the user puts away stays away while it is about the same; one failure is like another. */
function updateStateKey(state: UpdateState): string {
  if (state.kind === 'error') return 'error';
  return `${state.kind}:${'version' in state ? state.version : ''}`;
}
