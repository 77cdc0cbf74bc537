import type { TFunction } from 'i18next';
import type { LensWire } from '../../shared/records';
import { invoke } from './bridge';
import { useStore } from './createStore';
import { createLoadedStore } from './loadedStore';
import { nothing } from './sessionsBus';

export type LensName = Pick<LensWire, 'id' | 'name'>;

const NONE: LensWire[] = [];

const lenses = createLoadedStore(
  async (): Promise<LensWire[]> => (await invoke('lenses:list', {})).lenses,
  nothing,
);

/** The lenses, empty until they are known and when they can't be read. */
export function useLenses(): LensWire[] {
  return useStore(lenses) ?? NONE;
}

/** After a change of them. */
export function rereadLenses(): Promise<void> {
  return lenses.read();
}

/** The built-in lenses have translated names, the user's own are called as the user called them. */
export function lensName(id: string, lenses: LensName[], t: TFunction): string {
  const own = lenses.find((lens) => lens.id === id)?.name;
  return t(`session.lenses.${id}`, { defaultValue: own ?? id });
}
