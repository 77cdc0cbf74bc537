import { parseAccelerator } from '../accelerator';
import type { AppWindow, Menu, MenuItem } from '../index';
import { MENU_CHANGED, MENU_CHOICE, READ_MENU, type ShownMenuItem } from '../shownMenu';
import { inLanguage, setLanguage } from './language';
import { ROLES } from './menuRoles';
import { hearPages, requests } from './requests';
import { isFramed, windows } from './windows';

/** The menu bar that each framed window draws above its page (`platform/page/menuBar.ts`). */
export const menu: Menu = {
  set(items, language = 'en') {
    setLanguage(language);
    choices = new Map();
    shown = shownItems(items);
    for (const window of windows.all()) if (isFramed(window)) window.send(MENU_CHANGED, shown);
  },
};

let shown: ShownMenuItem[] = [];
let choices = new Map<number, (window: AppWindow) => unknown>();
/** Goes on over a new menu, so that a late choice can't hit another item. */
let lastId = 0;

requests.handle(READ_MENU, (_, from) => (isFramed(from) ? shown : null));
hearPages(MENU_CHOICE, async (id: number, from) => {
  try {
    await choices.get(id)?.(from);
  } catch (error) {
    console.error(`[menu] ${error}`);
  }
});

function shownItems(items: MenuItem[]): ShownMenuItem[] {
  const all = items.flatMap((item) => shownItem(item) ?? []);
  // What this system has no use for may leave separators behind.
  return all.filter(
    ({ label }, i) => label !== '' || (i > 0 && i < all.length - 1 && all[i + 1]!.label !== ''),
  );
}

function shownItem(item: MenuItem): ShownMenuItem | null {
  const id = ++lastId;
  const separator = { id, label: '', enabled: false, keys: null, keysWork: false, submenu: null };
  if (item.type === 'separator') return separator;
  const role = item.role && ROLES[item.role];
  if (item.role && !role) return null;
  const run = item.click ?? role?.run;
  if (run) choices.set(id, run);
  const accelerator = item.accelerator ?? role?.accelerator;
  return {
    id,
    label: item.label ?? (role ? inLanguage(role.label) : ''),
    enabled: item.enabled ?? true,
    keys: accelerator ? parseAccelerator(accelerator, process.platform === 'darwin') : null,
    keysWork: item.click === undefined && role?.keysWork === true,
    submenu: item.submenu ? shownItems(item.submenu) : null,
  };
}
