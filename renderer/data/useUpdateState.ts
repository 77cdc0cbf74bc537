import { useEffect, useState } from 'react';
import type { UpdateState } from '../../shared/records';
import { invoke, subscribe } from './bridge';
import { createStore, useStore } from './createStore';

const IDLE: UpdateState = { kind: 'idle' };

/** What the main process knows of a newer version. */
export function useUpdateState(): UpdateState {
  const [state, setState] = useState(IDLE);
  useEffect(() => {
    const stop = subscribe('update:state', setState);
    // A state that was pushed meanwhile is newer than the answer.
    invoke('update:status', {}).then(
      (answer) => setState((shown) => (shown.kind === 'idle' ? answer : shown)),
      () => {},
    );
    return stop;
  }, []);
  return state;
}

/** Its outcome is the next state. */
export const downloadUpdate = () => void invoke('update:download', {}).catch(() => {});

const installing = createStore(false);
export const useIsInstalling = () => useStore(installing);

/** The system asks for consent, which may be refused: then everything is as before. */
export async function installUpdate(): Promise<void> {
  if (installing.get()) return;
  installing.set(true);
  await invoke('update:install', {}).catch(() => {});
  installing.set(false);
}
