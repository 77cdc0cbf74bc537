import { platform } from '../../../platform';
import { BUILD } from '../../../shared/build';
import { currentCapabilities, currentEdition } from '../../../shared/editions';
import { registerHandler } from '../../core/ipc';
import { findMainWindow } from '../../core/mainWindow';
import { setSessionMenuOpen } from '../menu';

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

  registerHandler('ui:setSessionContext', ({ open }) => {
    setSessionMenuOpen(open);
    return {};
  });
  // Only the main window asks; another may have the focus by then.
  registerHandler('ui:setZoomFactor', ({ factor }) => {
    const window = findMainWindow();
    if (!window) return { factor: 1 };
    const applied = Math.min(2, Math.max(0.5, factor));
    window.setZoom(applied);
    return { factor: applied };
  });
  registerHandler('ui:getZoomFactor', () => ({ factor: findMainWindow()?.zoom() ?? 1 }));
}
