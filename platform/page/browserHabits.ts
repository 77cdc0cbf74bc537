/**
 * What a browser does with a page unasked: its own menu offers the page's source and other windows,
 * and a link or file that is dropped on the page opens in one. Text fields keep both for their text.
 */
export function withholdBrowserHabits(): void {
  addEventListener('contextmenu', withholdBrowserMenu);
  addEventListener('dragover', (event) => {
    if (event.defaultPrevented || !event.dataTransfer) return; // the page takes it
    if (isInTextField(event) && !event.dataTransfer.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'none';
  });
}

export function withholdBrowserMenu(event: MouseEvent): void {
  if (!isInTextField(event)) event.preventDefault();
}

function isInTextField(event: Event): boolean {
  const [target] = event.composedPath();
  return target instanceof Element && target.matches(':read-write');
}
