import { tellMain } from './main';

/** The debugging protocol doesn't say which window is in front, which is minimised, or that one was resized. */
export function reportWindowState(): void {
  // A frame inside the page takes the focus from the page, not from the window.
  const report = () =>
    tellMain('window:state', { focused: document.hasFocus(), hidden: document.hidden });
  for (const event of ['focus', 'blur']) addEventListener(event, report);
  document.addEventListener('visibilitychange', report);
  report();

  let afterResize = 0;
  addEventListener('resize', () => {
    clearTimeout(afterResize);
    // once the user has let go
    afterResize = setTimeout(() => {
      tellMain('window:resized', { width: outerWidth, height: outerHeight });
    }, 150);
  });
}
