import { useEffect, useState } from 'react';
import type { ChannelOutput } from '../../shared/contracts';
import { invoke, subscribe } from './bridge';
import { type Pull, useModelPull } from './useModelPull';

export interface SemanticSearch {
  /** Null until the first answer. */
  status: ChannelOutput<'searchIndex:status'> | null;
  /** The language model that is being downloaded, if any. */
  pull: Pull | null;
  isBusy: boolean;
  /** Gets the model as well, should it be missing. */
  enable(): Promise<void>;
  disable(): Promise<void>;
}

/** Search by meaning: whether it is on, and how far the index is. */
export function useSemanticSearch(): SemanticSearch {
  const [status, setStatus] = useState<SemanticSearch['status']>(null);
  const [pull] = useModelPull();
  const [isBusy, setIsBusy] = useState(false);

  useEffect(() => {
    const refresh = () => void invoke('searchIndex:status', {}).then(setStatus, () => {});
    refresh();
    const stops = [
      subscribe('llm:ollamaPullProgress', ({ finished }) => finished && refresh()),
      subscribe('searchIndex:embedProgress', ({ embedded, total }) =>
        setStatus((last) => last && { ...last, embedded, total, embedding: embedded < total }),
      ),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, []);

  /** What fails leaves the last status, which the switch shows. */
  const change = async (act: () => Promise<void>) => {
    setIsBusy(true);
    await act().catch(() => {});
    setIsBusy(false);
  };
  return {
    status,
    pull: pull?.finished ? null : pull,
    isBusy,
    enable: () =>
      change(async () => {
        const next = await invoke('searchIndex:setSemantic', { enabled: true });
        setStatus(next);
        if (next.modelInstalled) return;
        await invoke('llm:ollamaPull', { name: next.model });
        setStatus(await invoke('searchIndex:startEmbedding', {}));
      }),
    disable: () =>
      change(async () => setStatus(await invoke('searchIndex:setSemantic', { enabled: false }))),
  };
}
