import { invoke, subscribe } from './bridge';
import { useStore } from './createStore';
import { createLoadedStore } from './loadedStore';
import { anyOf, anySession, type Changes } from './sessionsBus';

/** The user has studied, here or on the phone. */
const awards: Changes = anyOf(
  (readAgain) => subscribe('gamification:event', readAgain),
  (readAgain) => subscribe('study:changed', readAgain),
);

/** A new day has begun, cards have fallen due, or friends have studied, while the window lay idle. */
export const comingBack: Changes = (readAgain) => {
  window.addEventListener('focus', readAgain);
  return () => window.removeEventListener('focus', readAgain);
};

const profile = createLoadedStore(
  () => invoke('gamification:profile', {}),
  anyOf(awards, comingBack),
);

/** What the user has earned by studying, read again with every award; null until the first answer. */
export function useGamification() {
  return { profile: useStore(profile) };
}

/** For what changes when somebody studies, or when cards come and go. */
export const anyStudy: Changes = anyOf(awards, anySession, comingBack);
