import { platform } from '../../../platform';
import { registerHandler } from '../../core/ipc';
import { getPermissionStatus, relaunchApp, requestPermission } from '../permissions';

export function registerPermissionHandlers(): void {
  registerHandler('permissions:getStatus', () => ({
    microphone: getPermissionStatus('microphone'),
    screen: getPermissionStatus('screen'),
    accessibility: getPermissionStatus('accessibility'),
  }));
  registerHandler('permissions:request', async ({ kind }) => ({
    kind,
    status: await requestPermission(kind),
  }));
  registerHandler('permissions:openSettings', async ({ kind }) => {
    await platform.privacy.openSettings(kind);
    return {};
  });
  registerHandler('permissions:relaunch', () => {
    void relaunchApp();
    return {};
  });
}
