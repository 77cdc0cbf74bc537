import type { TFunction } from 'i18next';
import { useEffect, useState } from 'react';
import type { LensWire } from '../../shared/records';
import { invoke } from './bridge';

export type LensName = Pick<LensWire, 'id' | 'name'>;

/** The lenses, empty until they are known and when they can't be read. */
export function useLenses(): LensName[] {
  const [lenses, setLenses] = useState<LensName[]>([]);
  useEffect(() => {
    let shown = true;
    invoke('lenses:list', {}).then(
      (reply) => shown && setLenses(reply.lenses),
      () => {},
    );
    return () => {
      shown = false;
    };
  }, []);
  return lenses;
}

/** The built-in lenses have translated names, the user's own are called as the user called them. */
export function lensName(id: string, lenses: LensName[], t: TFunction): string {
  const own = lenses.find((lens) => lens.id === id)?.name;
  return t(`session.lenses.${id}`, { defaultValue: own ?? id });
}
