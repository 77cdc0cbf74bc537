import type { ComponentType } from 'react';
import type { WindowRole } from '../../shared/windowRole';
import { Capture } from './capture/Capture';

/** What the windows around a recording show in place of the main window's `App`. */
export const SIDE_WINDOWS: Partial<Record<WindowRole, ComponentType>> = {
  capture: Capture,
};
