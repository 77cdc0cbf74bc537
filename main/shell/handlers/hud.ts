import { done, emitEvent, registerHandler } from '../../core/ipc';
import { findMainWindow } from '../../core/mainWindow';
import { recordRegion } from '../../recording/quickRecord';
import {
  closeRegionOverlay,
  hideHudWindow,
  hideRecordingBorder,
  openRegionOverlay,
  showHudWindow,
  showRecordingBorder,
} from '../../recording/sideWindows';

export function registerHudHandlers(): void {
  registerHandler('hud:show', async () => {
    await showHudWindow();
    return done;
  });
  registerHandler('hud:hide', () => {
    hideHudWindow();
    return done;
  });
  registerHandler('recordingBorder:show', async (bounds) => {
    await showRecordingBorder(bounds);
    return done;
  });
  registerHandler('recordingBorder:hide', () => {
    hideRecordingBorder();
    return done;
  });
  registerHandler('quickRecord:openOverlay', async () => {
    await openRegionOverlay();
    return {};
  });
  registerHandler('quickRecord:cancel', () => {
    closeRegionOverlay();
    return {};
  });
  registerHandler('quickRecord:regionSelected', async (region) => {
    await recordRegion(region);
    return {};
  });

  // One window's word for another: the main window's recording context acts, the HUD shows.
  registerHandler('hud:publishState', (state) => {
    emitEvent('recording:hudState', state);
    return done;
  });
  registerHandler('recording:control', ({ kind }) => {
    if (kind === 'switchSource') findMainWindow()?.show(); // which shows the sources
    emitEvent('recording:controlRequest', { kind });
    return done;
  });
}
