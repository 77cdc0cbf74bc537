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
  /** Why it couldn't be switched on or off. */
  failure: unknown;
  /** Gets the model as well, should it be missing; off again when that fails. */
  enable(): Promise<void>;
  disable(): Promise<void>;
}

/** Search by meaning: whether it is on, and how far the index is. */
export function useSemanticSearch(): SemanticSearch {
  const [status, setStatus] = useState<SemanticSearch['status']>(null);
  const [pull] = useModelPull();
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<unknown>(null);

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
    setFailure(null);
    await act().catch(setFailure);
    setIsBusy(false);
  };
  const turn = async (enabled: boolean) => {
    const next = await invoke('searchIndex:setSemantic', { enabled });
    setStatus(next);
    return next;
  };
  // Other models are downloaded too.
  const own = pull && pull.name === status?.model ? pull : null;
  // The download may have been asked for before this page was left and opened again.
  const pullFailure = own?.finished?.ok === false && !isBusy ? own.finished.error : null;
  return {
    status,
    pull: own && !own.finished ? own : null,
    isBusy,
    failure: failure ?? pullFailure,
    enable: () =>
      change(async () => {
        const { modelInstalled, model } = await turn(true);
        if (modelInstalled) return;
        const { ok, error } = await invoke('llm:ollamaPull', { name: model });
        if (!ok) {
          await turn(false);
          throw new Error(error);
        }
        setStatus(await invoke('searchIndex:startEmbedding', {}));
      }),
    disable: () => change(async () => void (await turn(false))),
  };
}
