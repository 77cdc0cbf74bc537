import { access, readFile } from 'node:fs/promises';
import { basename, dirname, extname, isAbsolute, resolve } from 'node:path';
import type { AppWindow, Dialogs, FileFilter, MessageBox } from '../index';
import {
  type FileChoice,
  LIST_FOLDER,
  SHOW_FILES,
  SHOW_MESSAGE,
  type ShownFileDialog,
  type ShownMessage,
} from '../shownDialogs';
import { chooseFile } from './fileChooser';
import { listFolder, usualFolders } from './folders';
import { inLanguage } from './language';
import { developerSetting } from './paths';
import { requests } from './requests';
import { askInStartWindow, framedWindow, pageOf } from './windows';

/**
 * Message boxes, and the dialogs for folders and for saving, are drawn in the window
 * (`platform/page/`), where a test can click in them too; a file is opened with the browser's own
 * chooser. Where neither a user nor a test is there, every dialog counts as cancelled.
 */
export const dialogs: Dialogs = {
  async message(box, parent) {
    const shown = await shownMessage(box);
    if (isUnattended()) return shown.cancelIndex;
    const window = framedWindow(parent);
    const answer = window
      ? pageOf(window).then((page) => page.ask(SHOW_MESSAGE, shown))
      : askInStartWindow(shown);
    return answer.then(
      (index) => index as number,
      () => shown.cancelIndex, // closed without an answer
    );
  },

  async open({ title, kind, filters = [] }, parent) {
    const window = framedWindow(parent);
    if (!window || isUnattended()) return null;
    if (kind === 'file') return chooseFile(await pageOf(window), filters);
    const usual = inLanguage({ en: 'Choose a folder', nb: 'Velg en mappe' });
    const choice = await askForFile(window, { title: title ?? usual, kind, name: '' });
    return choice?.folder ?? null;
  },

  async save({ title, defaultName, filters = [] }, parent) {
    const window = framedWindow(parent);
    if (!window || isUnattended()) return null;
    const usual = inLanguage({ en: 'Save as', nb: 'Lagre som' });
    // Names are made of titles, which may hold a slash.
    let name = isAbsolute(defaultName) ? defaultName : defaultName.replace(/[\\/]/g, '-');
    for (;;) {
      const choice = await askForFile(window, { title: title ?? usual, kind: 'save', name });
      if (!choice) return null;
      const path = withExtension(resolve(choice.folder, choice.name), filters);
      lastFolder = dirname(path);
      name = basename(path);
      if (!(await exists(path)) || (await mayReplace(name, window))) return path;
    }
  },
};

/** Where the last file was saved or chosen. */
let lastFolder: string | null = null;
const windowsWithFileDialog = new Set<AppWindow>();

// No other page may look into folders.
requests.handle(LIST_FOLDER, (folder, from) => {
  if (!windowsWithFileDialog.has(from)) throw new Error('no file dialog is open');
  return listFolder(String(folder));
});

async function askForFile(
  window: AppWindow,
  { title, kind, name }: Pick<ShownFileDialog, 'title' | 'kind' | 'name'>,
): Promise<FileChoice | null> {
  const places = await usualFolders();
  const shown: ShownFileDialog = {
    title,
    kind,
    name,
    folder: lastFolder ?? places[0]!.path,
    places,
    texts: {
      ...inLanguage({
        en: { cancel: 'Cancel', name: 'Name', up: 'Up one folder', empty: 'Nothing in here.' },
        nb: { cancel: 'Avbryt', name: 'Navn', up: 'Én mappe opp', empty: 'Ingenting her.' },
      }),
      confirm:
        kind === 'save'
          ? inLanguage({ en: 'Save', nb: 'Lagre' })
          : inLanguage({ en: 'Choose', nb: 'Velg' }),
    },
  };
  windowsWithFileDialog.add(window);
  try {
    const page = await pageOf(window);
    const choice = (await page.ask(SHOW_FILES, shown)) as FileChoice | null;
    if (choice) lastFolder = choice.folder;
    return choice;
  } catch {
    return null; // the window was closed or loaded anew
  } finally {
    windowsWithFileDialog.delete(window);
  }
}

async function mayReplace(name: string, parent: AppWindow): Promise<boolean> {
  const texts = inLanguage({
    en: {
      message: `Replace “${name}”?`,
      detail: 'A file with this name is already in the folder. Its content would be lost.',
      buttons: ['Cancel', 'Replace'],
    },
    nb: {
      message: `Erstatte «${name}»?`,
      detail: 'Mappen har allerede en fil med dette navnet. Innholdet i den går tapt.',
      buttons: ['Avbryt', 'Erstatt'],
    },
  });
  const box: MessageBox = { kind: 'question', ...texts, defaultIndex: 0, cancelIndex: 0 };
  return (await dialogs.message(box, parent)) === 1;
}

async function shownMessage(box: MessageBox): Promise<ShownMessage> {
  const icon = box.iconPath && (await readFile(box.iconPath).catch(() => null));
  const last = box.buttons.length - 1;
  return {
    title: box.title ?? '',
    message: box.message,
    detail: box.detail ?? '',
    icon: icon ? `data:image/png;base64,${icon.toString('base64')}` : null,
    buttons: box.buttons,
    defaultIndex: box.defaultIndex ?? 0,
    cancelIndex: box.cancelIndex ?? last,
  };
}

function withExtension(path: string, filters: FileFilter[]): string {
  const extension = filters[0]?.extensions[0];
  return extension && extname(path) === '' ? `${path}.${extension}` : path;
}

function exists(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  );
}

function isUnattended(): boolean {
  return (
    developerSetting('ORBELO_HEADLESS') === '1' &&
    developerSetting('ORBELO_DEBUG_PORT') === undefined
  );
}
