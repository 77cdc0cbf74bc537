/**
 * A window without a title bar is moved by whatever its page marks with `app-region: drag`. The browser
 * itself heeds the mark only in installed applications.
 */
export function dragWindowByPage(): void {
  addEventListener('pointerdown', (press) => {
    const { target, button, screenX, screenY, pointerId } = press;
    if (button !== 0 || !(target instanceof Element) || !isHandle(target)) return;
    const [left, top] = [window.screenX - screenX, window.screenY - screenY];
    const drag = (move: PointerEvent) => moveTo(left + move.screenX, top + move.screenY);
    const drop = () => {
      removeEventListener('pointermove', drag);
      removeEventListener('lostpointercapture', drop, true);
    };
    target.setPointerCapture(pointerId);
    addEventListener('pointermove', drag);
    addEventListener('lostpointercapture', drop, true);
  });
}

/** The mark isn't inherited, but holds for everything inside that has none of its own. */
function isHandle(element: Element): boolean {
  for (let part: Element | null = element; part; part = part.parentElement) {
    const mark = getComputedStyle(part).getPropertyValue('-webkit-app-region');
    if (mark === 'drag' || mark === 'no-drag') return mark === 'drag';
  }
  return false;
}
