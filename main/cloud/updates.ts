import type { UpdateState } from '../../shared/records';
import { createListeners } from '../core/listeners';

/** What is known of a newer version. It is looked for, fetched and installed only when a user asks. */
let state: UpdateState = { kind: 'idle' };

const listeners = createListeners<UpdateState>();
/** Hears every new state, also one that equals the last. */
export const onUpdateState = listeners.add;

export function updateState(): UpdateState {
  return state;
}

/** Its outcome is the new state. */
export async function checkForUpdates(): Promise<void> {
  // This build has nothing yet that could ask for a newer one.
  change({ kind: 'error', message: 'This build cannot look for updates.' });
}

function change(next: UpdateState): void {
  state = next;
  listeners.tell(next);
}
