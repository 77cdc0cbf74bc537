import type { Accelerator } from './accelerator';

/** The application menu as a page draws it. */
export interface ShownMenuItem {
  /** By which the page names it when it was chosen. */
  id: number;
  /** Empty for a separator. */
  label: string;
  enabled: boolean;
  keys: Accelerator | null;
  /** The browser itself obeys these keys; they are only shown. */
  keysWork: boolean;
  submenu: ShownMenuItem[] | null;
}

/** Asked by a page when it starts; answers null for windows without a menu. */
export const READ_MENU = 'menu:read';
/** Told to pages when the menu has changed. */
export const MENU_CHANGED = 'menu:changed';
/** Told by a page with an item's id. */
export const MENU_CHOICE = 'menu:choice';
