import { useEffect, useRef, useState } from 'react';
import type { ChannelReply, ChannelRequest } from '../../shared/contracts';
import type { EventPayload } from '../../shared/events';
import { invoke, subscribe } from '../data/bridge';

type Phase = EventPayload<'share:progress'>['phase'];

export type ShareState =
  | { state: 'idle' }
  | { state: 'sending'; phase: Phase; pct: number }
  | { state: 'done'; result: ChannelReply<'share:create'> }
  | { state: 'failed'; failure: unknown };

export function useShareLesson(sessionId: string) {
  const [share, setShare] = useState<ShareState>({ state: 'idle' });
  const isSending = useRef(false);
  useEffect(
    () =>
      subscribe('share:progress', ({ sessionId: of, phase, pct }) => {
        if (isSending.current && of === sessionId) setShare({ state: 'sending', phase, pct });
      }),
    [sessionId],
  );
  return {
    share,
    send: async (request: Omit<ChannelRequest<'share:create'>, 'sessionId'>) => {
      if (isSending.current) return;
      isSending.current = true;
      setShare({ state: 'sending', phase: 'packaging', pct: 0 });
      const next = await invoke('share:create', { sessionId, ...request }).then(
        (result): ShareState => ({ state: 'done', result }),
        (failure): ShareState => ({ state: 'failed', failure }),
      );
      isSending.current = false;
      setShare(next);
    },
    reset: () => setShare({ state: 'idle' }),
  };
}

/** Where each phase begins and ends in the whole: the upload takes longest. */
const BANDS: Record<Phase, [start: number, end: number]> = {
  packaging: [0, 15],
  uploading: [15, 92],
  notifying: [92, 99],
  done: [100, 100],
};

/** From 0 to 1. */
export function overallShare(phase: Phase, pct: number): number {
  const [start, end] = BANDS[phase];
  return (start + ((end - start) * pct) / 100) / 100;
}
