import type { Platform } from '../index';
import { addresses } from './addresses';
import { app } from './app';
import { copyText } from './clipboard';
import { dialogs } from './dialogs';
import { startHelperProcess } from './helperProcess';
import { menu } from './menu';
import { notifications } from './notifications';
import { privacy } from './privacy';
import { requests } from './requests';
import { screens } from './screens';
import { secureStorage } from './secureStorage';
import { shortcuts } from './shortcuts';
import { system } from './system';
import { updater } from './updater';
import { windows } from './windows';

/** Importing this starts nothing: `app.start()` does. */
export const chromiumPlatform: Platform = {
  app,
  windows,
  requests,
  addresses,
  menu,
  dialogs,
  notifications,
  shortcuts,
  secureStorage,
  system: { ...system, copyText },
  screens,
  privacy,
  updater,
  startHelperProcess,
};
