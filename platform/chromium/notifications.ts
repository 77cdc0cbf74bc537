import type { Notifications } from '../index';
import { NOTIFICATION_CLICK, SHOW_NOTIFICATION } from '../shownDialogs';
import { hearPages } from './requests';
import { framedWindow, pageOf } from './windows';

/** Shown by a window's page, so there must be one. */
export const notifications: Notifications = {
  isSupported: () => framedWindow() !== null,
  show({ title, body }, onClick) {
    const window = framedWindow();
    if (!window) return;
    const id = ++lastId;
    if (onClick) clicks.set(id, onClick);
    pageOf(window)
      .then((page) => page.ask(SHOW_NOTIFICATION, { id, title, body }))
      .catch((error) => console.error(`[notification] ${error}`));
  },
};

let lastId = 0;
const clicks = new Map<number, () => void>();

hearPages(NOTIFICATION_CLICK, (id: number) => clicks.get(id)?.());
