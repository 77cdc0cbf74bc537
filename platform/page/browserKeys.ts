import { isPressed, parseAccelerator } from '../accelerator';

/** They would open windows of the browser's own: tabs, history, downloads, a page's source, help. */
const KEYS = [
  ...['N', 'T', 'H', 'J', 'U', 'O', 'S', 'P', 'D'].map((key) => `CmdOrCtrl+${key}`),
  ...['N', 'T', 'O', 'A', 'B', 'M', 'D', 'P', 'Delete'].map((key) => `CmdOrCtrl+Shift+${key}`),
  'Shift+Escape',
  'F1',
  'F7',
];

/** The page hears these keys first and can use them for itself. */
export function withholdBrowserKeys(): void {
  addEventListener('keydown', (event) => {
    if (isBrowserKey(event)) event.preventDefault();
  });
}

export function isBrowserKey(event: KeyboardEvent): boolean {
  return WITHHELD.some((keys) => isPressed(keys, event));
}

const WITHHELD = KEYS.map((text) => parseAccelerator(text, navigator.platform.startsWith('Mac')));
