import type { ComponentType } from 'react';
import type { WindowRole } from '../../shared/windowRole';
import { Capture } from './capture/Capture';
import { Hud } from './floating/Hud';
import { Overlay } from './floating/Overlay';
import { RecordingBorder } from './floating/RecordingBorder';

/** What the windows around a recording show in place of the main window's `App`. */
export const SIDE_WINDOWS: Partial<Record<WindowRole, ComponentType>> = {
  capture: Capture,
  hud: Hud,
  overlay: Overlay,
  recordingBorder: RecordingBorder,
};
