import type { ComponentType } from 'react';
import { Capture } from './capture/Capture';
import type { WindowRole } from './windowRole';

/** What the windows around a recording show in place of the main window's `App`. */
export const SIDE_WINDOWS: Partial<Record<WindowRole, ComponentType>> = {
  capture: Capture,
};
