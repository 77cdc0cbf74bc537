import { useRef, useState } from 'react';

export interface Attempts {
  isBusy: boolean;
  /** When one last went well. */
  doneAt?: number;
  /** Why the last one didn't. */
  failure?: unknown;
  /** Never fails; false means that it didn't go well. */
  attempt(act: () => Promise<unknown>): Promise<boolean>;
}

/** The changes made in one section, and how the newest of them ended. */
export function useAttempts(): Attempts {
  const [state, setState] = useState<Omit<Attempts, 'attempt'>>({ isBusy: false });
  const newest = useRef({});
  return {
    ...state,
    async attempt(act) {
      const own = {};
      newest.current = own;
      setState(({ doneAt }) => ({ isBusy: true, doneAt }));
      let failure: unknown;
      const isDone = await act().then(
        () => true,
        (error) => {
          failure = error;
          return false;
        },
      );
      if (newest.current === own) {
        setState(({ doneAt }) => ({
          isBusy: false,
          doneAt: isDone ? Date.now() : doneAt,
          failure,
        }));
      }
      return isDone;
    },
  };
}
