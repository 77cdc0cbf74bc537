import { platform } from '../../../platform';
import { BUILD } from '../../../shared/build';
import { currentCapabilities, currentEdition } from '../../../shared/editions';
import { registerHandler } from '../../core/ipc';

export function registerAppHandlers(): void {
  registerHandler('app:getInfo', () => ({
    appVersion: platform.app.version,
    buildDate: BUILD.buildDate,
    platform: process.platform as 'darwin' | 'win32' | 'linux',
    arch: process.arch,
    versions: platform.app.versions(),
    paths: { userData: platform.app.userDataPath() },
    edition: currentEdition(),
    capabilities: currentCapabilities(),
  }));
  registerHandler('app:ping', ({ message }) => ({ echo: message, receivedAt: Date.now() }));
}
