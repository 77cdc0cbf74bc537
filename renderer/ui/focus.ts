/**
 * The focus went with the element that had it: arrow keys and screen readers have nowhere to go on from.
 * In a window that nobody has touched yet there was none to lose.
 */
export function isFocusLost(): boolean {
  const { activeElement: active, body } = document;
  // A button that is no longer enabled loses it with the next frame.
  const isNowhere = !active || active === body || active.matches(':disabled');
  return isNowhere && navigator.userActivation.hasBeenActive;
}

/** Gives a lost focus to the dialog on top, else to the page's heading; false when there is none yet. */
export function rescueFocus(): boolean {
  if (!isFocusLost()) return true;
  const dialogs = document.querySelectorAll<HTMLElement>('[role="dialog"][data-state="open"]');
  const dialog = [...dialogs].at(-1);
  if (dialog) {
    dialog.focus();
    return true;
  }
  const heading = document.querySelector<HTMLElement>('main h1');
  if (!heading) return false;
  focusHeading(heading);
  return true;
}

function focusHeading(heading: HTMLElement): void {
  // Controls keep their place among those that the Tab key reaches.
  if (heading.tabIndex < 0) heading.tabIndex = -1;
  heading.focus({ preventScroll: true });
}

/** To what a page was asked to show; who is elsewhere, as in a list of finds, stays there. */
export function leadFocusTo(element: HTMLElement | null | undefined): void {
  if (isFocusLost() || document.activeElement?.matches('main h1')) {
    element?.focus({ preventScroll: true });
  }
}

/** When work is done that began in `area`. Who has gone on to something else meanwhile stays there. */
export function moveFocusOn(area: HTMLElement | null, next: HTMLElement | null | undefined): void {
  if (isFocusLost() || area?.contains(document.activeElement)) next?.focus();
}

/**
 * Keeps the keyboard's place in an area whose controls are switched off while they work, or go away when
 * they are done: the first get the focus back, the others leave it to `next`, or to the heading of their
 * section or page. Without a `next`, whatever moves the focus on by itself comes first.
 */
export function keepFocusIn(area: HTMLElement, next?: HTMLElement | null): () => void {
  let last: { control: HTMLElement; next?: HTMLElement | null } | null = null;
  let isWaiting = false;
  const remember = ({ target }: FocusEvent) => {
    const control = target as HTMLElement;
    const section = control.closest('section:has(h2)');
    last = { control, next: next ?? section?.querySelector('h2') };
  };
  // Whoever presses beside a control means to leave it.
  const forget = () => {
    last = null;
  };
  const giveBack = () => {
    isWaiting = false;
    if (!last || !isFocusLost()) return;
    if (last.control.isConnected) last.control.focus({ preventScroll: true });
    else if (last.next?.isConnected) focusHeading(last.next);
    else rescueFocus();
  };
  const observer = new MutationObserver(() => {
    if (isWaiting || !last || !isFocusLost()) return;
    if (next) return giveBack();
    isWaiting = true;
    requestAnimationFrame(() => setTimeout(giveBack));
  });
  area.addEventListener('focusin', remember);
  document.addEventListener('pointerdown', forget, { capture: true });
  observer.observe(area, { subtree: true, childList: true, attributeFilter: ['disabled'] });
  return () => {
    area.removeEventListener('focusin', remember);
    document.removeEventListener('pointerdown', forget, { capture: true });
    observer.disconnect();
  };
}
