import { useEffect } from 'react';
import type { EventPayload } from '../../shared/events';
import { invoke, subscribe } from '../data/bridge';
import { useLatest } from '../data/useLatest';

export type SessionMenuActions = Record<EventPayload<'menu:session'>['action'], () => unknown>;

/** Carries out the application's Session menu, which can be used while this is on the page. */
export function useSessionMenu(actions: SessionMenuActions): void {
  const latest = useLatest(actions);
  useEffect(() => {
    const allow = (open: boolean) => {
      invoke('ui:setSessionContext', { open }).catch(() => {});
    };
    allow(true);
    const stopListening = subscribe('menu:session', ({ action }) => latest.current[action]());
    return () => {
      stopListening();
      allow(false);
    };
  }, [latest]);
}
