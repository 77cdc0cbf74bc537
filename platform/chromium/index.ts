import type { Platform } from '../index';
import { addresses } from './addresses';
import { app } from './app';
import { startHelperProcess } from './helperProcess';
import { menu } from './menu';
import { privacy } from './privacy';
import { requests } from './requests';
import { screens } from './screens';
import { secureStorage } from './secureStorage';
import { shortcuts } from './shortcuts';
import { system } from './system';
import { windows } from './windows';

function notYet(): never {
  throw new Error('not there yet');
}

/** Importing this starts nothing: `app.start()` does. */
export const chromiumPlatform: Platform = {
  app,
  windows,
  requests,
  addresses,
  menu,
  dialogs: { message: notYet, open: notYet, save: notYet },
  notifications: { isSupported: () => false, show() {} },
  shortcuts,
  secureStorage,
  system: { ...system, copyText: notYet },
  screens,
  privacy,
  startHelperProcess,
};
