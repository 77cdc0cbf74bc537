import { withholdBrowserMenu } from './browserHabits';

/**
 * Room for what the layer itself draws over a page. It lies in a shadow tree, so that the page's
 * styles and listeners don't reach it; the look's variables do, with values of their own for a page
 * that hasn't loaded them.
 */
export function createSurface(styles: string): { host: HTMLElement; root: ShadowRoot } {
  const host = document.createElement('div');
  const root = host.attachShadow({ mode: 'open' });
  const sheet = new CSSStyleSheet(); // a style element would need the page's permission
  sheet.replaceSync(BASE + styles);
  root.adoptedStyleSheets = [sheet];
  // A press here is no "press outside" for the page's own menus and dialogs.
  for (const event of ['pointerdown', 'mousedown', 'click', 'focusin', 'contextmenu', 'wheel'])
    host.addEventListener(event, (e) => e.stopPropagation());
  host.addEventListener('contextmenu', withholdBrowserMenu);
  return { host, root };
}

/** Runs once there is a body to add to. */
export function whenPageHasBody(run: () => void): void {
  if (document.body) {
    run();
    return;
  }
  const observer = new MutationObserver(() => {
    if (!document.body) return;
    observer.disconnect();
    run();
  });
  observer.observe(document, { childList: true, subtree: true });
}

const BASE = `
  :host {
    all: initial;
    color-scheme: inherit;
    pointer-events: auto;
    color: var(--foreground, CanvasText);
    font: 400 var(--text-sm, 0.8125rem) / var(--leading-sm, 1.25rem)
      var(--font-ui, system-ui, sans-serif);
    -webkit-font-smoothing: antialiased;
  }
  *, *::before, *::after { box-sizing: border-box; }
  button, input { font: inherit; color: inherit; }
  button { padding: 0; border: 0; background: none; text-align: inherit; cursor: default; }
  :focus { outline: none; }
  :focus-visible { outline: 3px solid var(--ring, Highlight); outline-offset: 1px; }
`;
