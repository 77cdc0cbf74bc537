import { createStore, type Store } from './createStore';
import { createReader } from './reader';
import type { Changes } from './sessionsBus';

export interface LoadedStore<T> extends Pick<Store<T | null>, 'get' | 'subscribe'> {
  /** Reads again at once. What was shown stays until the answer comes, and when there is none. */
  read(): Promise<void>;
}

/**
 * Something of the main process that several views show: read once for all of them, and again at each
 * change for as long as anybody shows it. Null until the first answer.
 */
export function createLoadedStore<T>(load: () => Promise<T>, dependsOn: Changes): LoadedStore<T> {
  const store = createStore<T | null>(null);
  const { read } = createReader(load, store.set);
  let shownBy = 0;
  let stopListening = () => {};
  return {
    get: store.get,
    read,
    subscribe(listener) {
      const forget = store.subscribe(listener);
      shownBy += 1;
      if (shownBy === 1) {
        stopListening = dependsOn(() => void read());
        void read();
      }
      return () => {
        forget();
        shownBy -= 1;
        if (shownBy === 0) stopListening();
      };
    },
  };
}
