import { invoke } from './bridge';
import { nothing } from './sessionsBus';
import { useLoaded } from './useLoaded';

/** True when the cloud services don't know who the user is; undefined until that is known. */
export function useIsSignedOut(): boolean | undefined {
  const load = async () => !(await invoke('llm:getConfig', {})).cloudTokenPresent;
  return useLoaded('account', load, nothing).value;
}
