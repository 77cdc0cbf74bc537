import type { ComponentType } from 'react';
import type { WindowRole } from '../../shared/windowRole';

/** What the windows around a recording show in place of the main window's `App`, each in a script of its own. */
export const SIDE_WINDOWS: Partial<Record<WindowRole, () => Promise<ComponentType>>> = {
  capture: async () => (await import('./capture/Capture')).Capture,
  hud: async () => (await import('./floating/Hud')).Hud,
  overlay: async () => (await import('./floating/Overlay')).Overlay,
  recordingBorder: async () => (await import('./floating/RecordingBorder')).RecordingBorder,
};
