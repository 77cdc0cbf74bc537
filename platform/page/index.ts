import { START_PAGE_MESSAGE } from '../pageNames';
import { showBackdropForMain } from './backdrop';
import { withholdBrowserHabits } from './browserHabits';
import { withholdBrowserKeys } from './browserKeys';
import { lendCameras } from './camera';
import { fetchFilesInPieces } from './largeFiles';
import { keepLinksOutside } from './links';
import { connectToMain } from './main';
import { showMenuBar } from './menuBar';
import { showMessageBox } from './messageBox';
import { openWindowsForMain } from './popup';
import { serveMain } from './services';
import { dragWindowByPage } from './windowDrag';
import { reportWindowState } from './windowState';

/**
 * The layer's own code in every window, built into the script that runs before the page. The other
 * modules beside this one speak through `main.ts` and are started here. False in a blank page, which can
 * only show a message: there is no page of ours around it.
 */
export function startPageLayer(): boolean {
  if (location.protocol === 'data:') {
    Object.assign(globalThis, { [START_PAGE_MESSAGE]: showMessageBox });
    return false;
  }
  connectToMain();
  openWindowsForMain();
  keepLinksOutside();
  reportWindowState();
  showMenuBar();
  showBackdropForMain();
  dragWindowByPage();
  withholdBrowserKeys();
  withholdBrowserHabits();
  serveMain();
  fetchFilesInPieces();
  lendCameras();
  return true;
}
