import { useCallback, useEffect, useState } from 'react';
import type { ChannelOutput } from '../../shared/contracts';
import type { EventPayload } from '../../shared/events';
import { invoke, subscribe } from '../data/bridge';

export type SemanticStatus = ChannelOutput<'searchIndex:status'>;
type Pull = EventPayload<'llm:ollamaPullProgress'>;

/** Search by meaning: whether it is on, and how far its model and its index have come. */
export function useSemanticSearch() {
  const [status, setStatus] = useState<SemanticStatus | null>(null);
  const [pull, setPull] = useState<Pull | null>(null);
  const [busy, setBusy] = useState(false);
  const [failure, setFailure] = useState<unknown>(null);

  const refresh = useCallback(async () => {
    // Without an answer nothing is offered.
    await invoke('searchIndex:status', {}).then(setStatus, () => {});
  }, []);
  useEffect(() => void refresh(), [refresh]);

  const model = status?.model;
  useEffect(() => {
    const stops = [
      subscribe('searchIndex:embedProgress', ({ embedded, total }) =>
        setStatus((last) => last && { ...last, embedded, total, embedding: embedded < total }),
      ),
      subscribe('llm:ollamaPullProgress', (progress) => {
        // Other models are downloaded too.
        if (progress.name !== model) return;
        setPull(progress.finished ? null : progress);
        if (progress.finished) void refresh();
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [model, refresh]);

  const act = async (steps: () => Promise<void>) => {
    setBusy(true);
    setFailure(null);
    try {
      await steps();
    } catch (error) {
      setFailure(error);
    } finally {
      setBusy(false);
    }
  };

  /** On only once its model is there: a failed download leaves it off. */
  const enable = () =>
    act(async () => {
      const next = await invoke('searchIndex:setSemantic', { enabled: true });
      if (!next.modelInstalled) {
        const { ok, error } = await invoke('llm:ollamaPull', { name: next.model });
        if (!ok) {
          setStatus(await invoke('searchIndex:setSemantic', { enabled: false }));
          throw new Error(error);
        }
      }
      setStatus(next.modelInstalled ? next : await invoke('searchIndex:startEmbedding', {}));
    });
  const disable = () =>
    act(async () => setStatus(await invoke('searchIndex:setSemantic', { enabled: false })));

  return { status, pull, busy, failure, enable, disable, refresh };
}
