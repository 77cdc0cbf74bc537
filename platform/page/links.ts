import { isSameDocument } from '../pageAddress';
import { tellMain } from './main';

/**
 * A link to anywhere but a place in this page is handed to the main process before the browser opens a
 * window for it. What gets past this, such as a form, the main process stops.
 */
export function keepLinksOutside(): void {
  for (const event of ['click', 'auxclick']) addEventListener(event, onClick as EventListener);
  window.open = (url) => {
    if (url) tellMain('window:foreignAddress', new URL(url, location.href).href);
    return null;
  };
}

function onClick(event: MouseEvent): void {
  if (event.defaultPrevented || event.button > 1) return;
  const link = event.composedPath().find((target) => target instanceof HTMLAnchorElement);
  if (!link?.href) return;
  const staysHere = link.hash !== '' && isSameDocument(link.href, location.href);
  const opensWindow =
    event.button !== 0 ||
    event.ctrlKey ||
    event.metaKey ||
    event.shiftKey ||
    !['', '_self'].includes(link.target);
  if (staysHere && !opensWindow) return;
  event.preventDefault();
  if (!staysHere) tellMain('window:foreignAddress', link.href);
}
