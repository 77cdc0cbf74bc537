import type { AppWindow, MenuRole } from '../index';
import { app } from './app';
import { pageOf } from './windows';

export interface Role {
  label: { en: string; nb: string };
  accelerator?: string;
  run: (window: AppWindow) => unknown;
  /** The browser does it by itself when these keys are pressed. */
  keysWork?: boolean;
}

/** What every program's menu has. The roles that only macOS knows are left out of the menu. */
export const ROLES: Partial<Record<MenuRole, Role>> = {
  undo: edit('Undo', 'Angre', 'Ctrl+Z', 'Undo'),
  redo: edit('Redo', 'Gjør om', 'Ctrl+Shift+Z', 'Redo'),
  cut: edit('Cut', 'Klipp ut', 'Ctrl+X', 'Cut'),
  copy: edit('Copy', 'Kopier', 'Ctrl+C', 'Copy'),
  paste: edit('Paste', 'Lim inn', 'Ctrl+V', 'Paste'),
  pasteAndMatchStyle: edit(
    'Paste and Match Style',
    'Lim inn uten formatering',
    'Ctrl+Shift+V',
    'PasteAndMatchStyle',
  ),
  selectAll: edit('Select All', 'Merk alt', 'Ctrl+A', 'SelectAll'),
  reload: {
    label: { en: 'Reload', nb: 'Last inn på nytt' },
    accelerator: 'CmdOrCtrl+R',
    run: (window) => window.reload(),
  },
  forceReload: {
    label: { en: 'Force Reload', nb: 'Last inn alt på nytt' },
    accelerator: 'CmdOrCtrl+Shift+R',
    run: async (window) => (await pageOf(window)).send('Page.reload', { ignoreCache: true }),
  },
  toggleDevTools: {
    label: { en: 'Toggle Developer Tools', nb: 'Vis utviklerverktøy' },
    accelerator: 'CmdOrCtrl+Shift+I',
    run: (window) => window.openDeveloperTools(),
  },
  resetZoom: {
    label: { en: 'Actual Size', nb: 'Faktisk størrelse' },
    accelerator: 'CmdOrCtrl+0',
    run: (window) => window.setZoom(1),
  },
  zoomIn: {
    label: { en: 'Zoom In', nb: 'Zoom inn' },
    accelerator: 'CmdOrCtrl+Plus',
    run: (window) => zoomBy(window, 0.1),
  },
  zoomOut: {
    label: { en: 'Zoom Out', nb: 'Zoom ut' },
    accelerator: 'CmdOrCtrl+-',
    run: (window) => zoomBy(window, -0.1),
  },
  togglefullscreen: {
    label: { en: 'Toggle Full Screen', nb: 'Fullskjerm av eller på' },
    accelerator: 'F11',
    run: (window) => toggleWindowState(window, 'fullscreen'),
  },
  minimize: {
    label: { en: 'Minimize', nb: 'Minimer' },
    accelerator: 'CmdOrCtrl+M',
    run: (window) => window.hide(),
  },
  zoom: {
    label: { en: 'Zoom', nb: 'Maksimer' },
    run: (window) => toggleWindowState(window, 'maximized'),
  },
  close: {
    label: { en: 'Close', nb: 'Lukk' },
    accelerator: 'CmdOrCtrl+W',
    run: askToClose,
  },
  quit: {
    label: { en: 'Quit', nb: 'Avslutt' },
    accelerator: 'CmdOrCtrl+Q',
    run(window) {
      window.on('closed', app.quit);
      return askToClose(window);
    },
  },
  help: { label: { en: 'Help', nb: 'Hjelp' }, run() {} },
};

/** An editing command goes to whatever has the focus in the page. */
function edit(en: string, nb: string, keys: string, command: string): Role {
  return {
    label: { en, nb },
    accelerator: keys.replace('Ctrl', 'CmdOrCtrl'),
    keysWork: true,
    run: async (window) =>
      (await pageOf(window)).send('Input.dispatchKeyEvent', {
        type: 'rawKeyDown',
        commands: [command],
      }),
  };
}

/** As the window's own button does: a page that holds something unsaved may stay. */
async function askToClose(window: AppWindow): Promise<void> {
  await (await pageOf(window)).send('Page.close');
}

function zoomBy(window: AppWindow, step: number): void {
  const factor = Math.round((window.zoom() + step) * 10) / 10;
  window.setZoom(Math.min(2, Math.max(0.5, factor)));
}

async function toggleWindowState(
  window: AppWindow,
  state: 'fullscreen' | 'maximized',
): Promise<void> {
  const page = await pageOf(window);
  const { windowId, bounds } = await page.send('Browser.getWindowForTarget');
  const windowState = bounds.windowState === state ? 'normal' : state;
  await page.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
}
