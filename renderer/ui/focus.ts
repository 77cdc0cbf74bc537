/**
 * The focus went with the element that had it: arrow keys and screen readers have nowhere to go on from.
 * In a window that nobody has touched yet there was none to lose.
 */
export function isFocusLost(): boolean {
  const isNowhere = !document.activeElement || document.activeElement === document.body;
  return isNowhere && navigator.userActivation.hasBeenActive;
}

/** Gives a lost focus to the page's heading; false when there is none yet. */
export function rescueFocus(): boolean {
  if (!isFocusLost()) return true;
  const heading = document.querySelector<HTMLElement>('main h1');
  if (!heading) return false;
  heading.tabIndex = -1;
  heading.focus({ preventScroll: true });
  return true;
}
