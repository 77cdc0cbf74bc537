import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { EventPayload } from '../../shared/events';
import { codeOf } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import { invoke, subscribe } from '../data/bridge';
import { formatNumber } from '../data/format';
import { patchSettings, useSettings } from '../data/settings';
import { failureNotice, type Notice, NoticeCard } from './NoticeCard';

type State =
  | { kind: 'hidden' | 'offer' | 'installing' | 'done' }
  | { kind: 'downloading'; done: number; total: number }
  | { kind: 'failed'; error: string };

const HIDDEN: State = { kind: 'hidden' };
const DONE_SHOWN_MS = 10_000;

/** Offers, once, what lets the local language model use an NVIDIA card, and follows its download. */
export function CudaOfferBanner() {
  const { t } = useTranslation();
  const { cudaPromptDismissed } = useSettings();
  const [state, setState] = useState(HIDDEN);
  const [approxBytes, setApproxBytes] = useState(1_460_000_000);

  // biome-ignore lint/correctness/useExhaustiveDependencies: offered as the window opens, or not at all
  useEffect(() => {
    const stop = subscribe('ollamaCuda:downloadProgress', (report) => setState(stateOf(report)));
    invoke('ollamaCuda:status', {}).then(
      ({ state, approxBytes }) => {
        setApproxBytes(approxBytes);
        // What was reported meanwhile is newer.
        const found = (next: State) => setState((now) => (now === HIDDEN ? next : now));
        if (state === 'downloading') found({ kind: 'downloading', done: 0, total: approxBytes });
        if (state === 'available' && !cudaPromptDismissed) found({ kind: 'offer' });
      },
      () => {},
    );
    return stop;
  }, []);

  useEffect(() => {
    if (state.kind !== 'done') return;
    const timer = setTimeout(() => setState(HIDDEN), DONE_SHOWN_MS);
    return () => clearTimeout(timer);
  }, [state]);

  const download = async () => {
    const asked: State = { kind: 'downloading', done: 0, total: approxBytes };
    setState(asked);
    try {
      await invoke('ollamaCuda:download', {});
    } catch (error) {
      // How a download ends is reported; one that was refused never began.
      setState((now) => (now === asked ? { kind: 'failed', error: messageOf(error) } : now));
    }
  };
  const refuse = () => {
    setState(HIDDEN);
    patchSettings({ cudaPromptDismissed: true }).catch(() => {});
  };
  return <NoticeCard notice={noticeOf(state)} />;

  function noticeOf(state: State): Notice | null {
    const { kind } = state;
    const notNow = { text: t('cuda.notNow'), press: refuse };
    switch (kind) {
      case 'hidden':
        return null;
      case 'offer':
        return {
          kind,
          title: t('cuda.title'),
          text: t('cuda.body'),
          main: { text: t('cuda.download', { size: gigabytes(approxBytes) }), press: download },
          other: notNow,
        };
      case 'downloading': {
        const { done, total } = state;
        return {
          kind,
          title: t('cuda.downloading', { done: gigabytes(done), total: gigabytes(total) }),
          progress: total > 0 ? done / total : null,
          other: {
            text: t('cuda.cancel'),
            press: () => void invoke('ollamaCuda:cancelDownload', {}).catch(() => {}),
          },
        };
      }
      case 'installing':
        return { kind, title: t('cuda.installing'), progress: null };
      case 'done':
        return { kind, mark: 'check', title: t('cuda.done') };
      case 'failed':
        return {
          kind,
          ...failureNotice(state.error, 'cuda.failed', t),
          main: { text: t('cuda.retry'), press: download },
          other: notNow,
        };
    }
  }
}

function stateOf(report: EventPayload<'ollamaCuda:downloadProgress'>): State {
  const { phase, bytesDone: done, bytesTotal: total, finished } = report;
  if (finished?.ok) return { kind: 'done' };
  if (finished) {
    const { error } = finished;
    return codeOf(error) === 'cancelled' ? { kind: 'offer' } : { kind: 'failed', error };
  }
  return phase === 'installing' ? { kind: 'installing' } : { kind: 'downloading', done, total };
}

/** Decimal ones, as shops and disks count. */
function gigabytes(bytes: number): string {
  return formatNumber(bytes / 1_000_000_000, 1);
}
