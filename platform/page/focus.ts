import { tellMain } from './main';

/** The debugging protocol doesn't say which window is in front, nor which is minimised. */
export function reportFocus(): void {
  // A frame inside the page takes the focus from the page, not from the window.
  const report = () =>
    tellMain('window:state', { focused: document.hasFocus(), hidden: document.hidden });
  for (const event of ['focus', 'blur']) addEventListener(event, report);
  document.addEventListener('visibilitychange', report);
  report();
}
