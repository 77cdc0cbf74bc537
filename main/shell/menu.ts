import { statSync } from 'node:fs';
import { join } from 'node:path';
import { type MenuItem, platform } from '../../platform';
import { BRAND, BUILD } from '../../shared/build';
import type { EventPayload } from '../../shared/events';
import { emitEvent } from '../core/ipc';
import { currentMainLanguage, tMain } from './i18n';

const SEPARATOR: MenuItem = { type: 'separator' };

const SETTINGS_ITEM = { accelerator: 'CmdOrCtrl+,', click: openSettings };

let sessionOpen = false;

/** Builds the whole menu anew, in the language of this moment. */
export function installAppMenu(): void {
  const items = process.platform === 'darwin' ? macMenu() : windowMenu();
  platform.menu.set(items, currentMainLanguage());
}

/** The Session menu can be used only while a session page is open. */
export function setSessionMenuOpen(open: boolean): void {
  if (open === sessionOpen) return;
  sessionOpen = open;
  installAppMenu();
}

function macMenu(): MenuItem[] {
  const app = appName();
  return [
    {
      label: app,
      submenu: [
        { label: tMain('menu.about', { app }), click: showAboutDialog },
        SEPARATOR,
        { label: tMain('menu.settings'), ...SETTINGS_ITEM },
        SEPARATOR,
        { role: 'services' },
        SEPARATOR,
        { role: 'hide' },
        { role: 'hideOthers' },
        { role: 'unhide' },
        SEPARATOR,
        { role: 'quit' },
      ],
    },
    editMenu(),
    sessionMenu(),
    viewMenu(),
    {
      label: tMain('menu.window'),
      submenu: [
        { role: 'minimize' },
        { role: 'zoom' },
        SEPARATOR,
        { role: 'front' },
        { role: 'close' },
      ],
    },
    { role: 'help', submenu: helpItems() },
  ];
}

function windowMenu(): MenuItem[] {
  const app = appName();
  return [
    {
      label: tMain('menu.file'),
      submenu: [
        { label: tMain('menu.settings'), ...SETTINGS_ITEM },
        SEPARATOR,
        { role: 'quit', label: tMain('menu.quit', { app }) },
      ],
    },
    editMenu(),
    sessionMenu(),
    viewMenu(),
    {
      label: tMain('menu.window'),
      submenu: [{ role: 'minimize' }, { role: 'zoom' }, { role: 'close' }],
    },
    {
      role: 'help',
      submenu: [
        { label: tMain('menu.about', { app }), click: showAboutDialog },
        SEPARATOR,
        ...helpItems(),
      ],
    },
  ];
}

function editMenu(): MenuItem {
  return {
    label: tMain('menu.edit'),
    submenu: [
      { role: 'undo' },
      { role: 'redo' },
      SEPARATOR,
      { role: 'cut' },
      { role: 'copy' },
      { role: 'paste' },
      { role: 'pasteAndMatchStyle' },
      { role: 'selectAll' },
    ],
  };
}

function sessionMenu(): MenuItem {
  const item = (
    action: EventPayload<'menu:session'>['action'],
    accelerator?: string,
  ): MenuItem => ({
    label: tMain(`menu.session.${action}`),
    enabled: sessionOpen,
    accelerator,
    click: () => emitEvent('menu:session', { action }),
  });
  return {
    label: tMain('menu.session.heading'),
    submenu: [
      item('continue'),
      SEPARATOR,
      item('note'),
      item('moveToFolder'),
      item('moveSpace'),
      item('reveal', 'CmdOrCtrl+Shift+R'),
      item('retranscribe'),
      SEPARATOR,
      item('delete'),
    ],
  };
}

function viewMenu(): MenuItem {
  return {
    label: tMain('menu.view'),
    submenu: [
      { role: 'reload' },
      // No key: the usual one, Ctrl+Shift+R, reveals the session's folder.
      { role: 'forceReload', accelerator: '' },
      { role: 'toggleDevTools' },
      SEPARATOR,
      { role: 'resetZoom' },
      { role: 'zoomIn' },
      { role: 'zoomOut' },
      SEPARATOR,
      { role: 'togglefullscreen' },
    ],
  };
}

function helpItems(): MenuItem[] {
  return [
    { label: tMain('menu.visitWebsite'), click: visitWebsite },
    SEPARATOR,
    {
      label: tMain('menu.openSessionFolder'),
      click: () => ignoreFailure(platform.system.openPath(platform.app.userDataPath())),
    },
    {
      label: tMain('menu.revealWindowLogs'),
      click: () => platform.windows.focused()?.openDeveloperTools(),
    },
  ];
}

function openSettings(): void {
  emitEvent('menu:openSettings', {});
}

function visitWebsite(): void {
  ignoreFailure(platform.system.openAddress(BRAND.website));
}

function showAboutDialog(): void {
  const app = appName();
  const buttons = [tMain('menu.aboutWebsiteButton'), tMain('menu.aboutOk')];
  const answer = platform.dialogs.message(
    {
      kind: 'information',
      title: tMain('menu.about', { app }),
      message: app,
      detail: [
        tMain('menu.aboutVersion', { version: platform.app.version }),
        tMain('menu.aboutBuilt', { date: formatBuildDate(BUILD.buildDate) }),
        '',
        BRAND.company,
        BRAND.email,
        BRAND.website,
        '',
        BRAND.copyright,
      ].join('\n'),
      iconPath: brandIcon(),
      buttons,
      defaultIndex: 1,
      cancelIndex: 1,
    },
    platform.windows.focused(),
  );
  ignoreFailure(answer.then((index) => index === 0 && visitWebsite()));
}

/** Such as "3 Mar 2026", in whatever language the program speaks. */
export function formatBuildDate(timestamp: string): string {
  const time = new Date(timestamp);
  if (Number.isNaN(time.getTime())) return timestamp;
  return time.toLocaleDateString('en-GB', {
    day: 'numeric',
    month: 'short',
    year: 'numeric',
    timeZone: 'UTC',
  });
}

function brandIcon(): string | undefined {
  const path = join(platform.app.appPath(), 'build', 'icon.png');
  return statSync(path, { throwIfNoEntry: false })?.size ? path : undefined;
}

function appName(): string {
  return platform.app.name || 'Orbelo';
}

/** Nothing waits for a menu's action, and one that fails changes nothing. */
function ignoreFailure(work: Promise<unknown>): void {
  work.catch(() => {});
}
