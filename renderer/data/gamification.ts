import { invoke, subscribe } from './bridge';
import { useStore } from './createStore';
import { createLoadedStore } from './loadedStore';
import { anyOf, anySession, type Changes } from './sessionsBus';

const profile = createLoadedStore(
  () => invoke('gamification:profile', {}),
  (readAgain) => subscribe('gamification:event', readAgain),
);

/** What the user has earned by studying, read again with every award; null until the first answer. */
export function useGamification() {
  return { profile: useStore(profile), refresh: profile.read };
}

/** For what changes when somebody studies, or when cards come and go. */
export const anyStudy: Changes = anyOf(
  (readAgain) => subscribe('gamification:event', readAgain),
  anySession,
);
