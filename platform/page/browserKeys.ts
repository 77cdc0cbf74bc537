import { isPressed, parseAccelerator } from '../accelerator';

/** They would open windows of the browser's own: tabs, history, downloads, a page's source, help. */
const KEYS = [
  ...['N', 'T', 'H', 'J', 'U', 'O', 'S', 'P', 'D'].map((key) => `CmdOrCtrl+${key}`),
  ...['N', 'T', 'O', 'A', 'B', 'M', 'D', 'Delete'].map((key) => `CmdOrCtrl+Shift+${key}`),
  'F1',
  'F7',
];

/** The page hears these keys first and can use them for itself. */
export function withholdBrowserKeys(): void {
  const isMac = navigator.platform.startsWith('Mac');
  const withheld = KEYS.map((text) => parseAccelerator(text, isMac));
  addEventListener('keydown', (event) => {
    if (withheld.some((keys) => isPressed(keys, event))) event.preventDefault();
  });
}
