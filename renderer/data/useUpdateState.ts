import { useEffect, useState } from 'react';
import type { UpdateState } from '../../shared/records';
import { invoke, subscribe } from './bridge';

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

// Their outcome is the next state.
export const downloadUpdate = () => void invoke('update:download', {}).catch(() => {});
export const installUpdate = () => void invoke('update:install', {}).catch(() => {});
