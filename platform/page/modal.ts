import { isBrowserKey } from './browserKeys';
import { element } from './element';
import { createSurface } from './surface';

export interface ModalParts<T> {
  label: string;
  parts: Node[];
  /** The answer when the dialog is closed without one. */
  dismissed: T;
  focus: HTMLElement;
  /** What the browser doesn't do by itself; true when the key has been used. */
  onKey: (event: KeyboardEvent) => boolean;
}

/** Shows a modal dialog over the page, which hears no key and no press until it is answered. */
export function showModal<T>(
  styles: string,
  build: (answer: (value: T) => void) => ModalParts<T>,
): Promise<T> {
  return new Promise((resolve) => {
    const { host, root } = createSurface(STYLES + styles);
    const { label, parts, dismissed, focus, onKey } = build(answer);
    const dialog = element('dialog', { 'aria-label': label }, ...parts);
    root.append(dialog);
    document.documentElement.append(host);

    function answer(value: T): void {
      removeEventListener('keydown', keepKeys, { capture: true });
      dialog.close(); // gives the focus back
      host.remove();
      resolve(value);
    }
    /** The page would act on Escape and its own shortcuts; typing and Tab work all the same. */
    function keepKeys(event: KeyboardEvent): void {
      event.stopImmediatePropagation();
      if (onKey(event) || isBrowserKey(event)) event.preventDefault();
    }

    addEventListener('keydown', keepKeys, { capture: true });
    dialog.addEventListener('cancel', (event) => {
      event.preventDefault();
      answer(dismissed);
    });
    dialog.showModal();
    focus.focus();
  });
}

const STYLES = `
  dialog {
    width: min(100% - 3rem, 30rem);
    max-height: calc(100% - 3rem);
    padding: var(--space-6, 24px) var(--space-6, 24px) var(--space-5, 20px);
    overflow: auto;
    border: 0;
    border-radius: var(--radius-xl, 12px);
    background: var(--popover, Canvas);
    box-shadow: var(--shadow-dialog, 0 16px 40px -12px rgb(0 0 0 / 0.4));
    color: var(--popover-foreground, CanvasText);
  }
  dialog::backdrop { background: var(--overlay, rgb(0 0 0 / 0.4)); }
  h2 {
    margin: 0;
    font: 550 var(--text-head, 1.375rem) / var(--leading-head, 1.75rem) var(--font-read, serif);
    overflow-wrap: anywhere;
  }
  footer { display: flex; justify-content: flex-end; gap: var(--space-2, 8px); margin-top: var(--space-6, 24px); }
  footer > button {
    height: var(--control, 2.25rem);
    padding: 0 var(--space-4, 16px);
    border-radius: var(--radius, 6px);
    color: var(--soft-foreground, CanvasText);
    font-size: var(--text-base, 0.875rem);
    font-weight: var(--weight-medium, 500);
  }
  footer > button:hover { background: var(--tint-hover, transparent); color: var(--foreground, CanvasText); }
  footer > .main { background: var(--color-neutral-100, ButtonText); color: var(--color-neutral-950, ButtonFace); }
  footer > .main:hover { background: var(--color-neutral-200, ButtonText); color: var(--color-neutral-950, ButtonFace); }
  button:disabled { opacity: 0.45; pointer-events: none; }
`;
