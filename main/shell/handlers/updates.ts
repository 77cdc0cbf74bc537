import {
  checkForUpdates,
  downloadUpdate,
  installUpdate,
  onUpdateState,
  updateState,
} from '../../cloud/updates';
import { emitEvent, registerHandler } from '../../core/ipc';

let forwardsState = false;

export function registerUpdateHandlers(): void {
  if (!forwardsState) {
    onUpdateState((state) => emitEvent('update:state', state));
    forwardsState = true;
  }
  registerHandler('update:status', updateState);
  registerHandler('update:check', async () => {
    await checkForUpdates().catch(() => {}); // it has become the state
    return {};
  });
  registerHandler('update:download', () => {
    downloadUpdate();
    return {};
  });
  registerHandler('update:install', async () => {
    await installUpdate();
    return {};
  });
}
